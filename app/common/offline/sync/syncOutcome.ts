import type { Clock } from '../../page/clock'
import type { PageEvents } from '../../page/pageEvents'
import type { SyncOutcome } from '../../records/sync'

const OUTCOME = 'syncOutcome'

interface Entries {
  getItem<T>(key: string): T | null
  setItem(key: string, value: unknown): void
}

/** How the last synchronisation of this device went, on whichever page it ran; null before the first. */
export const readSyncOutcome = (offlineService: Pick<Entries, 'getItem'>): SyncOutcome | null => offlineService.getItem<SyncOutcome>(OUTCOME)

interface Services {
  readonly clock: Clock
  readonly offlineService: Entries
  readonly pageEvents: PageEvents
}

/** Carries out one synchronisation and keeps how it went. `run` answers whether everything succeeded; a failure counts as no, and is passed on. */
export async function recordOutcome({ clock, offlineService, pageEvents }: Services, run: () => Promise<boolean>): Promise<void> {
  const startedAt = clock.now().toISOString()
  offlineService.setItem(OUTCOME, { startedAt, succeeded: false } satisfies SyncOutcome)
  let succeeded = false
  try {
    succeeded = await run()
  } finally {
    const outcome: SyncOutcome = { startedAt, endedAt: clock.now().toISOString(), succeeded }
    offlineService.setItem(OUTCOME, outcome)
    if (succeeded) offlineService.setItem('lastSyncTime', outcome.endedAt)
    pageEvents.emit('schedulerStage', null)
    pageEvents.emit('syncEnded', outcome)
  }
}
