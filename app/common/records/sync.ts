/** Where a synchronisation stands; null when none runs. */
export type SchedulerStage = 'STAGE 0' | 'STAGE 1' | 'STAGE 2' | null

/** `offline`: there was no connection, which is no fault of anybody's. */
export type SyncResult = 'succeeded' | 'offline' | 'failed'

/** How a synchronisation went. */
export interface SyncOutcome {
  readonly startedAt: string
  /** These two are absent while it runs, and for good when its page was closed before the end. */
  readonly endedAt?: string
  readonly result?: SyncResult
}
