import { failureStatus, HttpFailure, NO_ANSWER } from '../../../page/http/http'
import type { SyncResult } from '../../../records/sync'
import type { QueueItem } from '../../queue/pushEvent'
import { isForWantOfRoom, isRefusedByStore } from '../../store/core/storeFailure'
import { DeletedAtServer } from './deletedAtServer'

/** Why a record has not reached the server. */
export type Reason =
  /** Nobody has answered. */
  | 'offline'
  | 'loggedOut'
  /** It is dropped on the way, as by a proxy a large photo: the server answers other requests. */
  | 'dropped'
  /** The server doesn't know or allow this: all of it, or this record alone. */
  | 'forbidden'
  /** The server won't have the record, or a part of it, as it is. */
  | 'refused'
  /** The server, or something in front of it, is in trouble of its own. */
  | 'failed'
  /** It changes a patient whom the server has deleted or joined to another one. */
  | 'patientGone'
  /** The app itself fails over the record. */
  | 'unreadable'
  /** The device has no room left, as for what the server has answered. */
  | 'full'
  /** It waits for another one, or for its database. */
  | 'waits'

interface Consequence {
  /** The server's administrators hear of it through the error log. */
  readonly isLogged: boolean
  /** What is set aside is tried again first in each run. */
  readonly record: 'stays' | 'isSetAside' | 'isGivenUp'
  /** A run that `endsOnce` goes on when the same record meets that again: then it is taken to be this one alone. */
  readonly run: 'goesOn' | 'ends' | 'endsOnce'
  /** What the run says at its end, unless it has met something worse. */
  readonly result: SyncResult
}

/** What a device does with a record that has not reached the server, and with those behind it. */
export const CONSEQUENCES: Readonly<Record<Reason, Consequence>> = {
  offline: { isLogged: false, record: 'stays', run: 'ends', result: 'offline' },
  loggedOut: { isLogged: false, record: 'stays', run: 'ends', result: 'loggedOut' },
  dropped: { isLogged: true, record: 'stays', run: 'endsOnce', result: 'failed' },
  forbidden: { isLogged: true, record: 'stays', run: 'endsOnce', result: 'failed' },
  refused: { isLogged: true, record: 'isSetAside', run: 'goesOn', result: 'failed' },
  failed: { isLogged: true, record: 'isSetAside', run: 'goesOn', result: 'failed' },
  patientGone: { isLogged: true, record: 'isGivenUp', run: 'goesOn', result: 'failed' },
  unreadable: { isLogged: true, record: 'isSetAside', run: 'goesOn', result: 'failed' },
  full: { isLogged: false, record: 'stays', run: 'goesOn', result: 'full' },
  waits: { isLogged: false, record: 'stays', run: 'goesOn', result: 'failed' },
}

/**
 * What the server says of a record by the status of its answer. By any other failure it says nothing of it. What a person
 * hears of each status at once stands in `page/http/httpErrors.ts`.
 */
const REASONS_BY_STATUS: Readonly<Record<number, Reason>> = {
  400: 'refused',
  401: 'loggedOut',
  403: 'forbidden',
  404: 'forbidden',
  409: 'refused',
  500: 'refused',
}

/** The statuses by which the server refuses a record for what it holds. */
export const REFUSED = Object.keys(REASONS_BY_STATUS)
  .map(Number)
  .filter(status => REASONS_BY_STATUS[status] === 'refused')

export const isErrorLog = ({ data }: QueueItem) => data.type === 'Error'

/** @param serverAnswers Asks it for something small. */
export async function reasonOf(
  failure: unknown,
  item: QueueItem,
  serverAnswers: () => Promise<boolean>,
): Promise<Reason> {
  if (isRefusedByStore(failure) && !isErrorLog(item)) return 'unreadable'
  if (isForWantOfRoom(failure)) return 'full'
  if (!(failure instanceof HttpFailure)) return 'waits'
  // What was recorded about the patient waits for somebody to see to it.
  if (failure instanceof DeletedAtServer) return item.data.type === 'encounter' ? 'refused' : 'patientGone'
  const status = failureStatus(failure) ?? NO_ANSWER
  if (status === NO_ANSWER && (await serverAnswers())) return 'dropped'
  if (status < 400) return 'offline'
  return REASONS_BY_STATUS[status] ?? 'failed'
}
