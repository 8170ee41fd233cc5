import type { EncounterTransaction } from '../../records/encounter'
import { diagnosticLog } from '../../util/diagnosticLog'
import { visitOf } from '../sync/visitOf'
import type { Database, LocalStore } from './localStore'

export type VisitSource = Parameters<typeof visitOf>[0]

/** Stores an encounter, and its visit when the server answers: nobody waits for that. */
export async function createEncounter(
  store: Pick<LocalStore, 'insertEncounterData' | 'insertVisitData' | 'getCurrentDbName'>,
  services: VisitSource,
  encounter: EncounterTransaction,
  database: Database | undefined,
): Promise<{ readonly data: EncounterTransaction }> {
  // By the time the visit comes, somebody else may have logged in.
  const ofEncounter = database ?? store.getCurrentDbName() ?? undefined
  await store.insertEncounterData(encounter, database)
  visitOf(services, encounter)
    .then(visit => visit && store.insertVisitData(visit, ofEncounter))
    .catch(failure => diagnosticLog('The visit of a saved encounter is left to the next synchronisation', failure))
  return { data: encounter }
}
