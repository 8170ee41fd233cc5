import { completeObservations } from '../../domain/encounterBuild'
import type { PushQueue } from '../../offline/queue/pushEvent'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { Clock } from '../../page/clock'
import type { Uuids } from '../../page/uuids'
import type { Envelope, NamedRecord } from '../../records/common'
import type { EncounterDraft, EncounterTransaction } from '../../records/encounter'
import type { ReferenceRow } from '../../records/metadata'
import { DateUtil, type DateValue } from '../../util/dateUtil'
import type { EncounterDomainService, EncounterQuery } from '../domainServices'
import { encounterProviders, type ProviderSources } from '../encounterProviders'
import { emptyResults } from '../fixedAnswers'
import type { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'

interface Services extends ProviderSources, StoreChoice {
  readonly clock: Clock
  readonly eventQueue: Pick<PushQueue, 'saveAndQueue'>
  readonly offlineEncounterServiceStrategy: OfflineEncounterServiceStrategy
  readonly uuids: Uuids
}

const VISIT_TYPE = 'Field'

/** What a consultation starts from when the patient has no active encounter. */
const emptyEncounter = () => ({
  ...{ zanvikDiagnoses: [], observations: [], accessionNotes: [], orders: [], providers: [], drugOrders: [] },
  ...{ encounterType: null, visitType: null, patientId: null, reason: null, patientProgramUuid: null, visitUuid: null, patientUuid: null },
  ...{ encounterDateTime: null, encounterUuid: null, visitTypeUuid: null, encounterTypeUuid: null, locationUuid: null, disposition: null },
  ...{ locationName: null, associatedToPatientProgram: false, context: {}, extensions: {} },
})

/** Reads and saves encounters on the device. The push sends them later. */
export class EncounterService implements EncounterDomainService {
  constructor(private readonly services: Services) {}

  buildEncounter(encounter: EncounterDraft): EncounterDraft {
    const { clock, uuids } = this.services
    encounter.observations ??= []
    if (!encounter.providers?.length) encounter.providers = encounterProviders(this.services)
    encounter.observations = completeObservations(encounter, clock.now(), () => uuids.generateUuid())
    return encounter
  }

  async getEncounterType(programUuid?: string | null, loginLocationUuid?: string | null): Promise<NamedRecord | ReferenceRow<string> | undefined> {
    const { offlineEncounterServiceStrategy: local } = this.services
    const ofLocation = !programUuid && loginLocationUuid ? await local.getEncounterTypeBasedOnLoginLocation() : undefined
    return ofLocation?.data[0] ?? local.getDefaultEncounterType()
  }

  /** Completes the given record in place, and answers the encounter with everything that is recorded in it. */
  async create(encounter: EncounterDraft): Promise<Envelope<EncounterTransaction>> {
    const { eventQueue, offlineEncounterServiceStrategy: local } = this.services
    const dbName = storeOf(this.services).getCurrentDbName()
    if (!dbName) throw new Error('No patient database is open')
    const saved = await this.complete(encounter)
    return eventQueue.saveAndQueue({ type: 'encounter', encounterUuid: saved.encounterUuid, dbName }, () => local.create(saved))
  }

  private async complete(encounter: EncounterDraft): Promise<EncounterTransaction> {
    const { clock, offlineEncounterServiceStrategy: local, uuids } = this.services
    const stored = encounter.encounterUuid ? await local.getStored(encounter.encounterUuid) : undefined
    encounter.encounterUuid ||= uuids.generateUuid()
    encounter.visitUuid ||= null
    encounter.encounterDateTime ||= stored?.encounterDateTime || clock.now()
    encounter.visitType ||= stored?.visitType || VISIT_TYPE
    encounter.encounterTypeUuid = null
    this.buildEncounter(encounter)
    encounter.encounterType ||= stored?.encounterType || (await local.getDefaultEncounterType())?.data
    return encounter as EncounterTransaction
  }

  async find(query: EncounterQuery): Promise<Envelope<EncounterTransaction | ReturnType<typeof emptyEncounter>>> {
    const active = (await this.services.offlineEncounterServiceStrategy.find(query))?.encounter
    return { data: active && this.isOfThatDay(active, query) ? active : emptyEncounter() }
  }

  /** Back-dated entries must not go into today's encounter. */
  private isOfThatDay({ encounterDateTime }: EncounterTransaction, { encounterDateTimeFrom: from, encounterDateTimeTo: to }: EncounterQuery): boolean {
    const day = DateUtil.getDate(encounterDateTime as DateValue)
    return !(from && to) || (DateUtil.getDate(from) <= day && day <= DateUtil.getDate(to))
  }

  delete = (_encounterUuid: string, _reason: string) => emptyResults()
  search = (_visitUuid: string, _encounterDate?: string) => emptyResults()
  findByEncounterUuid = (_encounterUuid: string) => emptyResults()
  getEncountersForEncounterType = (_patientUuid: string, _encounterTypeUuid: string) => emptyResults()
  getDigitized = (_patientUuid: string) => emptyResults()
  discharge = (_encounter: EncounterDraft) => emptyResults()
}
