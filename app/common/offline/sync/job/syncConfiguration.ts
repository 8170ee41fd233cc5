import type { Clock } from '../../../util/dates/clock'
import type { OfflineService } from '../../offlineService'
import { DEFAULT_INTERVAL, LONGEST_INTERVAL } from '../intervals'
import { type OutcomeSource, readSyncOutcome } from '../syncOutcome'

export interface SyncConfiguration {
  /** Milliseconds before each run. */
  readonly delay: number
  /** Number of runs; 0 means until the job is stopped. */
  readonly repeat: number
  /** Milliseconds before the first run, in place of `delay`. */
  readonly firstAfter?: number
}

interface Services {
  readonly clock: Clock
  readonly offlineService: Pick<OfflineService, 'getItem'>
}

/** A page that has just been loaded has the processor and the store to itself for so many milliseconds. */
const SETTLING = 10_000

export const periodic = ({ offlineService }: Services): SyncConfiguration => ({
  delay: Math.min(offlineService.getItem<number>('schedulerInterval') || DEFAULT_INTERVAL, LONGEST_INTERVAL),
  repeat: 0,
})

/**
 * The periodic job of a page that has just been loaded. Its interval counts from the end of the device's last run:
 * counted from the load it would never be over for somebody who keeps changing pages. A run that was cut short by such
 * a change is due again, and so is one that a clock has dated ahead.
 */
export function periodicFromLastRun(services: Services & OutcomeSource): SyncConfiguration {
  const job = periodic(services)
  const endedAt = readSyncOutcome(services)?.endedAt
  const since = endedAt ? services.clock.now().getTime() - Date.parse(endedAt) : job.delay
  const left = since < 0 ? 0 : job.delay - since
  return { ...job, firstAfter: Math.max(left, Math.min(SETTLING, job.delay)) }
}
