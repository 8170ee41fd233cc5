import type { EncounterTransaction } from '../../records/encounter'
import { visitOf } from '../sync/visitOf'
import type { Database, LocalStore } from './localStore'

export type VisitSource = Parameters<typeof visitOf>[0]

/** Stores an encounter, and its visit when the server answers: nobody waits for that. */
export async function createEncounter(
  store: Pick<LocalStore, 'insertEncounterData' | 'insertVisitData'>,
  services: VisitSource,
  encounter: EncounterTransaction,
  database: Database | undefined,
): Promise<{ readonly data: EncounterTransaction }> {
  await store.insertEncounterData(encounter, database)
  visitOf(services, encounter)
    .then(visit => visit && store.insertVisitData(visit, database))
    .catch(() => undefined)
  return { data: encounter }
}
