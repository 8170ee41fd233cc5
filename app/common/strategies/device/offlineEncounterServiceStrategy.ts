import type { EncounterNeeds } from '../../offline/store/localStore'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { Envelope, NamedRecord, Results } from '../../records/common'
import type { EncounterTransaction } from '../../records/encounter'
import { emptyResults } from '../fixedAnswers'

type ActiveEncounterQuery = { readonly patientUuid: string; readonly providerUuids: readonly string[] }

/** A record in the form in which the store gives it back: dates as texts, no models of a screen. */
const plain = <T>(record: T): T => JSON.parse(JSON.stringify(record))

/** The encounters that are kept on the device. */
export class OfflineEncounterServiceStrategy {
  constructor(private readonly services: StoreChoice) {}

  /** The stored entry: its `data` is the name of the type. */
  getDefaultEncounterType() {
    return storeOf(this.services).getReferenceData<string>('DefaultEncounterType')
  }

  async getEncounterTypeBasedOnLoginLocation(): Promise<Envelope<readonly NamedRecord[]>> {
    type Mapping = { readonly mappings?: readonly NamedRecord[] }
    const stored = await storeOf(this.services).getReferenceData<Results<Mapping>>(
      'LoginLocationToEncounterTypeMapping',
    )
    return { data: stored?.data?.results?.[0]?.mappings ?? [] }
  }

  /** A device doesn't know which types belong to programs. */
  async getEncounterTypeBasedOnProgramUuid(): Promise<undefined> {}

  async getStored(encounterUuid: string): Promise<EncounterTransaction | undefined> {
    return (await storeOf(this.services).getEncounterByEncounterUuid(encounterUuid))?.encounter
  }

  /** Stores a save together with what earlier ones recorded, and answers the encounter as it stands then. */
  async create(encounter: EncounterTransaction): Promise<Envelope<EncounterTransaction>> {
    const store = storeOf(this.services)
    const { stored, merged } = await this.merge(encounter)
    if (!stored) return store.createEncounter(merged)
    await store.insertEncounterData(merged)
    return { data: merged }
  }

  /**
   * What a save makes of the stored encounter. Fails, as the save would, with a `SaveRefusal`. `changed` are encounters as
   * the same save is going to leave them.
   */
  async merge(encounter: EncounterTransaction, changed: readonly EncounterTransaction[] = []) {
    const { mergeSavedEncounter } = await import('../../domain/encounterMerge')
    const present = (uuid: string) => changed.findLast(({ encounterUuid }) => encounterUuid === uuid)
    const [stored, others] = await Promise.all([
      present(encounter.encounterUuid) ?? this.getStored(encounter.encounterUuid),
      encounter.drugOrders?.length
        ? this.getEncountersByPatientUuid(encounter.patientUuid, { withoutObservations: true })
        : [],
    ])
    const encounters = others.map(other => present(other.encounter.encounterUuid) ?? other.encounter)
    return { stored, merged: plain(mergeSavedEncounter(stored, encounter, encounters)) }
  }

  delete = emptyResults
  search = emptyResults

  find(query: ActiveEncounterQuery) {
    return storeOf(this.services).getActiveEncounter(query)
  }

  getEncountersByPatientUuid(patientUuid: string, needs?: EncounterNeeds) {
    return storeOf(this.services).getEncountersByPatientUuid(patientUuid, needs)
  }
}
