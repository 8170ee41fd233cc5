/** Where a synchronisation stands; null when none runs. */
export type SchedulerStage = 'STAGE 0' | 'STAGE 1' | 'STAGE 2' | null

/** How a synchronisation went. */
export interface SyncOutcome {
  readonly startedAt: string
  /** Absent while it runs, and for good when its page was closed before the end. */
  readonly endedAt?: string
  /** Every stage succeeded, and nothing that was to be sent was refused. */
  readonly succeeded: boolean
}
