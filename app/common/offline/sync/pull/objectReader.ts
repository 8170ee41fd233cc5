import { isRecord } from '../../../page/http/answers'
import { failureStatus, HttpFailure } from '../../../page/http/http'
import { isRefusedByStore } from '../../store/core/storeFailure'
import { grouped } from '../../store/groupedWrite'
import type { GroupedWrite } from '../../store/localStore'
import { logErrorAnswer } from '../download'
import type { LogEvent } from '../eventLogService'
import { kindOf } from './eventObjects'
import type { Pull } from './pullServices'

/** What an event has named, read from the server and ready to be stored. */
export interface ReadObject {
  readonly eventUuid: string | null
  readonly category: string
  /** Where it can be read again. */
  readonly path: string
  /** Set for records that this device may have changed and not yet sent: then the object has to wait. */
  readonly recordUuid?: string
  readonly writes: readonly GroupedWrite[]
}

/** The same object, but only its address is stored, so that it is read again later. */
export const postponed = (object: ReadObject): ReadObject => ({
  ...object,
  writes: [grouped('postponeObject', { url: object.path, category: object.category, uuid: object.recordUuid ?? '' })],
})

/**
 * How far a download goes ahead. A browser has six connections to a server. With more requests, a connection has its next
 * one while the page is still busy with the answer of the last. What is read ahead may be stored in one go. Both keep a
 * person waiting who asks the server for something or saves, so there is much of it only in the first download. There the
 * reading goes on while the store takes in patients.
 */
export function widthOf({ isInitial, services }: Pull) {
  // A tablet stores on the thread that draws.
  if (services.offlineService.isAndroidApp()) return { lanes: isInitial ? 12 : 7, ahead: 20 }
  return isInitial ? { lanes: 12, ahead: 1000 } : { lanes: 7, ahead: 100 }
}

export async function readObject(pull: Pull, event: LogEvent): Promise<ReadObject> {
  const { constants, eventLogService } = pull.services
  const named = { eventUuid: event.uuid ?? null, category: event.category }
  const kind = kindOf(event.category)
  if (!kind) return { ...named, path: event.object, writes: [] }
  const uuid = event.object.match(constants.uuidRegex)?.[0] ?? ''
  // An encounter that was shared from elsewhere is read at the own server, like any other.
  const path =
    event.category === 'SHREncounter' ? `${constants.offlineZanvikEncounterUrl}${uuid}?includeAll=true` : event.object
  // The path comes from outside and must not be able to name another server.
  if (!/^\/[^/\\\s]/.test(path)) throw new TypeError(`An event names no path of the server: ${path}`)
  const { accepts = isRecord, plainAddress } = kind
  const read = (address: string) => eventLogService.getDataForUrl(address, { accepts, expected: [404] })
  const { data } = await read(constants.hostURL + path).catch(async failure => {
    if (plainAddress && failureStatus(failure) === 500) await read(`${constants[plainAddress]}/${uuid}?v=ref`)
    throw failure
  })
  return { ...named, path, recordUuid: kind.recordUuid?.(data), writes: await kind.writes(data, pull, uuid) }
}

/** Any other failure, such as a lost connection or an ended session, would meet the other objects too. */
export const mayBeOwn = (failure: unknown): failure is HttpFailure =>
  failure instanceof HttpFailure && failure.status >= 400 && failure.status !== 401

/**
 * The same for an event of the log. A record that the server doesn't have, or cannot give, must not keep back what came
 * after it. It is left to later runs, which ask again in case the server was only not ready.
 */
export async function readEvent(pull: Pull, event: LogEvent): Promise<ReadObject> {
  const { uuid = null, category, object } = event
  const { services, unread } = pull
  try {
    const read = await readObject(pull, event)
    unread.note(object)
    return read
  } catch (failure) {
    if (mayBeOwn(failure)) unread.note(object, failure.status)
    // What this code fails over is reported when it is read again at the end.
    if (!isRefusedByStore(failure) && !isPassed(pull, event, failure)) {
      unread.keep()
      throw failure
    }
    await logErrorAnswer(services.loggingService, failure)
    return postponed({ eventUuid: uuid, category, path: String(object), writes: [] })
  }
}

/**
 * A server that answers with a failure may be in trouble, and then the log waits. One that fails over the same record
 * again would keep back for ever what came after it. Nor does the log wait then for any other in this download: a dozen
 * of them would hold it up for hours. But a new device must not count as complete without any encounter: its patients
 * would seem to have no drugs.
 */
const isPassed = ({ isInitial, unread }: Pull, { object, uuid }: LogEvent, failure: unknown) =>
  mayBeOwn(failure) &&
  (failure.status === 404 ||
    (Boolean(uuid) && unread.hasFailedAgain && !(isInitial && unread.hasFailedOverMany(object))))

/** After an object that cannot be read or stored, the periodic synchronisation begins anew. */
export async function reportObject({ services }: Pull, failure: unknown): Promise<void> {
  await logErrorAnswer(services.loggingService, failure)
  services.pageEvents.emit('schedulerStage', null, true)
}
