import { type Http, NO_ANSWER } from '../../page/http/http'
import type { PageEvents } from '../../page/pageEvents'
import type { SyncOutcome, SyncResult } from '../../records/sync'
import type { Clock, DatedAnswer } from '../../util/dates/clock'
import type { OfflineService } from '../offlineService'
import { isForWantOfRoom } from '../store/core/storeFailure'
import { type StoreChoice, storeOf } from '../store/storeOf'
import { compareClocks } from './clocksApart'
import { inTurn } from './inTurn'

const OUTCOME = 'syncOutcome'
const DATABASE = 'syncOutcomeDbName'
const LAST_SUCCESS = 'lastSyncTime'
const FROM_BEST_TO_WORST: readonly SyncResult[] = ['succeeded', 'loggedOut', 'offline', 'failed', 'full']
/** By the status of the failure that has ended a stage. */
const BLAMELESS = new Map<unknown, SyncResult>([
  [NO_ANSWER, 'offline'],
  [401, 'loggedOut'],
])

interface Entries {
  getItem<T>(key: string): T | null
  setItem(key: string, value: unknown): void
}

export interface OutcomeSource extends StoreChoice {
  readonly offlineService: StoreChoice['offlineService'] & Pick<Entries, 'getItem'>
}

/**
 * The one that this page has open, or is about to open. A login in another window may have made another one the device's
 * latest.
 */
export const currentDatabase = (services: OutcomeSource): string | null =>
  storeOf(services).getNameOfCurrent() ?? services.offlineService.getItem<string>('currentDbName')

/**
 * How the last synchronisation went, on whichever page it ran; null before the first, and when it was that of another
 * patient database.
 */
export function readSyncOutcome(services: OutcomeSource): SyncOutcome | null {
  const { offlineService } = services
  return offlineService.getItem(DATABASE) === currentDatabase(services)
    ? offlineService.getItem<SyncOutcome>(OUTCOME)
    : null
}

/** It may have lacked the login that has just been made. Like a run that was cut short it is due again. */
export function retryFailedRun(offlineService: Pick<Entries, 'getItem' | 'setItem'>): void {
  const { startedAt, result = 'succeeded' } = offlineService.getItem<SyncOutcome>(OUTCOME) ?? {}
  if (startedAt && result !== 'succeeded') offlineService.setItem(OUTCOME, { startedAt } satisfies SyncOutcome)
}

/** When a synchronisation last succeeded, by patient database. */
function lastSyncTimes(offlineService: Pick<Entries, 'getItem'>): Readonly<Record<string, string>> {
  const stored = offlineService.getItem<Readonly<Record<string, string>> | string>(LAST_SUCCESS) ?? {}
  if (typeof stored !== 'string') return stored
  // Earlier versions kept one time, which tells something only of a device's one database.
  const [only, ...others] = offlineService.getItem<readonly string[]>('dbNames') ?? []
  return only && others.length === 0 ? { [only]: stored } : {}
}

/** When the current patient database was last brought up to date; null if never. */
export const readLastSyncTime = (services: OutcomeSource): string | null =>
  lastSyncTimes(services.offlineService)[currentDatabase(services) ?? ''] ?? null

export const resultOf = (failure: unknown): SyncResult =>
  isForWantOfRoom(failure)
    ? 'full'
    : (BLAMELESS.get((failure as { readonly status?: number } | null)?.status) ?? 'failed')

export const worstOf = (...results: readonly SyncResult[]): SyncResult =>
  FROM_BEST_TO_WORST.findLast(result => results.includes(result)) ?? 'succeeded'

export interface SynchronisationServices extends StoreChoice {
  readonly clock: Clock
  readonly http: Pick<Http, 'onDatedAnswer'>
  readonly offlineService: Entries & StoreChoice['offlineService'] & Pick<OfflineService, 'setSchedulerStatus'>
  readonly pageEvents: PageEvents
}

/** Carries out one synchronisation when its turn has come, and keeps and tells how it went. A failure is passed on. */
export const synchronise = (services: SynchronisationServices, run: () => Promise<SyncResult>): Promise<void> =>
  inTurn(() => recordOutcome(services, run))

async function recordOutcome(services: SynchronisationServices, run: () => Promise<SyncResult>): Promise<void> {
  const { clock, http, offlineService, pageEvents } = services
  const startedAt = clock.now().toISOString()
  offlineService.setItem(OUTCOME, { startedAt } satisfies SyncOutcome)
  const dbName = currentDatabase(services)
  offlineService.setItem(DATABASE, dbName)
  let heard: DatedAnswer | undefined
  http.onDatedAnswer = answer => {
    heard = answer
  }
  const end = (result: SyncResult) => {
    if (heard) compareClocks(offlineService, heard)
    const outcome: SyncOutcome = { startedAt, endedAt: clock.now().toISOString(), result }
    offlineService.setItem(OUTCOME, outcome)
    if (result === 'succeeded' && dbName)
      offlineService.setItem(LAST_SUCCESS, { ...lastSyncTimes(offlineService), [dbName]: outcome.endedAt })
    offlineService.setSchedulerStatus(null)
    pageEvents.emit('syncEnded', outcome)
  }
  try {
    end(await run())
  } catch (failure) {
    end(resultOf(failure))
    throw failure
  }
}
