/** Where a synchronisation stands; null when none runs. */
export type SchedulerStage = 'STAGE 0' | 'STAGE 1' | 'STAGE 2' | null
