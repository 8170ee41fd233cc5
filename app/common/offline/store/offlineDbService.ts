import type { EncounterTransaction } from '../../records/encounter'
import type { StoreOperations } from './core/operations'
import type { Database, LocalStore } from './localStore'
import { markSynced } from './syncedLocations'
import { fetchVisit, type VisitSource } from './visitOfEncounter'

/** Carries calls to where the store's core runs, and its answers back. Both travel as copies. */
export interface StoreLine {
  call(operation: keyof StoreOperations, args: readonly unknown[]): Promise<unknown>
}

interface Services extends VisitSource {
  readonly offlineService: { getItem<T>(key: string): T | null }
  readonly storeLine: StoreLine
}
