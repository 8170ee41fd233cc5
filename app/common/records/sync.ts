/** Where a synchronisation stands; null when none runs. */
export type SchedulerStage = 'STAGE 0' | 'STAGE 1' | 'STAGE 2' | null

/**
 * Nobody is at fault for two of these. `loggedOut`: the server asks for a login, as after one that it didn't hear of.
 * `offline`: there was no connection. `full`: the device has no room left.
 */
export type SyncResult = 'succeeded' | 'loggedOut' | 'offline' | 'failed' | 'full'

/** How a synchronisation went. */
export interface SyncOutcome {
  readonly startedAt: string
  /** These two are absent while it runs, and for good when its page was closed before the end. */
  readonly endedAt?: string
  readonly result?: SyncResult
}
