import { emptyEncounter } from '../../domain/emptyEncounter'
import { completeObservations } from '../../domain/encounterBuild'
import { everyObservation } from '../../domain/merge/observations/observationContent'
import { asOne, hasMoreThanDrugs } from '../../domain/parallelEncounters'
import type { PushQueue } from '../../offline/queue/pushEvent'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { Uuids } from '../../page/browser/uuids'
import type { Envelope } from '../../records/common'
import type { DrugOrderRecord, EncounterDraft, EncounterTransaction } from '../../records/encounter'
import type { Clock } from '../../util/dates/clock'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { EncounterDomainService, EncounterQuery } from '../domainServices'
import { encounterProviders, type ProviderSources } from '../encounterProviders'
import { emptyResults } from '../fixedAnswers'
import type { OfflineEncounterServiceStrategy } from './offlineEncounterServiceStrategy'

interface Services extends ProviderSources, StoreChoice {
  readonly clock: Clock
  readonly eventQueue: Pick<PushQueue, 'isEmpty' | 'saveTogether' | 'unsentAmong'>
  readonly offlineEncounterServiceStrategy: OfflineEncounterServiceStrategy
  readonly uuids: Uuids
}

const VISIT_TYPE = 'Field'

/** The stop of an unsent order takes it back where it was prescribed. */
const isOfAnotherEncounter = (order: DrugOrderRecord, { encounterUuid }: EncounterTransaction) =>
  Boolean(order.isNotSent && order.encounterUuid) && order.encounterUuid !== encounterUuid

/** A refill moves when the order before it is stopped, so that one is stopped after it. */
const lastFirst = (one: DrugOrderRecord, other: DrugOrderRecord) => startOf(other) - startOf(one)
const startOf = ({ effectiveStartDate }: DrugOrderRecord) => Number(DateUtil.parse(effectiveStartDate as DateValue))

/** Reads and saves encounters on the device. The push sends them later. */
export class EncounterService implements EncounterDomainService {
  constructor(private readonly services: Services) {}

  buildEncounter(encounter: EncounterDraft): EncounterDraft {
    return this.build(encounter, () => this.services.uuids.generateUuid())
  }

  private build(encounter: EncounterDraft, newUuid: () => string, isActive = false): EncounterDraft {
    if (!encounter.providers?.length) encounter.providers = encounterProviders(this.services)
    encounter.observations = completeObservations(encounter, this.services.clock.now(), newUuid, isActive)
    return encounter
  }

  async getEncounterType(programUuid?: string | null, loginLocationUuid?: string | null) {
    const { offlineEncounterServiceStrategy: local } = this.services
    if (programUuid) return (await local.getEncounterTypeBasedOnProgramUuid()) ?? local.getDefaultEncounterType()
    const ofLocation = loginLocationUuid ? await local.getEncounterTypeBasedOnLoginLocation() : undefined
    return ofLocation?.data[0] ?? local.getDefaultEncounterType()
  }

  /** Completes the given record in place, and answers the encounter with everything that is recorded in it. */
  async create(encounter: EncounterDraft): Promise<Envelope<EncounterTransaction>> {
    const { eventQueue, offlineEncounterServiceStrategy: local } = this.services
    const saved = await this.complete(encounter)
    const { drugOrders, encounterTypeUuid, patientUuid } = saved
    const stops = drugOrders?.filter(order => isOfAnotherEncounter(order, saved)).sort(lastFirst) ?? []
    const others = stops.map(stop => ({
      encounterUuid: String(stop.encounterUuid),
      encounterTypeUuid,
      patientUuid,
      drugOrders: [stop],
    }))
    const dbName = storeOf(this.services).getCurrentDbName()
    if (!dbName) throw new Error('No patient database is open')
    return eventQueue.saveTogether(async save => {
      const store = (each: EncounterTransaction) =>
        save({ type: 'encounter', encounterUuid: each.encounterUuid, dbName }, () => local.create(each))
      const own = { ...saved, drugOrders: drugOrders?.filter(order => !stops.includes(order)) }
      // What is refused must be so before anything is stored.
      const changed: EncounterTransaction[] = []
      for (const other of others) changed.push((await local.merge(other, changed)).merged)
      const begun = others.length ? await local.merge(own, changed) : undefined
      // A new dose may take the place of an order that goes. A save that breaks off in between can be made again: what
      // stands already is left alone.
      for (const other of others) await store(other)
      // Nobody has seen her today: the server would open a visit for it.
      const isOnlyElsewhere = begun && !begun.stored && !own.drugOrders?.length && !hasMoreThanDrugs(own)
      return isOnlyElsewhere ? { data: emptyEncounter() as object as EncounterTransaction } : store(own)
    })
  }

  private async complete(encounter: EncounterDraft): Promise<EncounterTransaction> {
    const { clock, offlineEncounterServiceStrategy: local, uuids } = this.services
    const stored = encounter.encounterUuid ? await local.getStored(encounter.encounterUuid) : undefined
    encounter.encounterUuid ||= uuids.generateUuid()
    encounter.visitUuid ||= null
    encounter.encounterDateTime ||= stored?.encounterDateTime || clock.now()
    encounter.visitType ||= stored?.visitType || VISIT_TYPE
    encounter.encounterTypeUuid = null
    if (!encounter.providers?.length) encounter.providers = stored?.providers
    const isActive = stored !== undefined && (await this.activeNow())(encounter)
    // A save that is tried again names the same ones, which may be at the server by now.
    const known = new Set(everyObservation(stored?.observations).map(({ uuid }) => uuid))
    const made = encounter.newObservations?.filter(uuid => !known.has(uuid)) ?? []
    const newUuid = () => {
      made.push(uuids.generateUuid())
      return String(made.at(-1))
    }
    this.build(encounter, newUuid, isActive)
    encounter.newObservations = made.length ? made : undefined
    encounter.encounterType ||= stored?.encounterType || (await local.getDefaultEncounterType())?.data
    return encounter as EncounterTransaction
  }

  /** Tells of an encounter whether its session goes on. */
  private async activeNow() {
    const minutes = Number((await storeOf(this.services).getReferenceData('encounterSessionDuration'))?.data)
    const now = Number(this.services.clock.now())
    return ({ encounterDateTime }: Pick<EncounterDraft, 'encounterDateTime'>) =>
      Math.abs(now - Number(DateUtil.parse(encounterDateTime))) <= minutes * 60_000
  }

  /** Another device may have begun one for the same provider before either had sent: then both are being written. */
  async find(query: EncounterQuery) {
    const { encounterDateTimeFrom: from } = query
    const [first, ...others] = from ? await this.findBackDated(from, query) : await this.findRunning(query)
    return { data: first ? asOne(first, others) : emptyEncounter() }
  }

  private async findRunning(query: EncounterQuery): Promise<readonly EncounterTransaction[]> {
    const newest = (await this.services.offlineEncounterServiceStrategy.find(query))?.encounter
    if (!newest) return []
    const isActive = await this.activeNow()
    const others = await this.findOf(query, each => each.encounterUuid !== newest.encounterUuid && isActive(each))
    return [newest, ...others]
  }

  /**
   * Entries that are dated back begin with their day, and stay apart from what was recorded in the course of it. Who comes
   * back to that day goes on where they stopped.
   */
  private findBackDated(from: string, query: EncounterQuery): Promise<readonly EncounterTransaction[]> {
    const day = Number(DateUtil.getDate(from))
    return this.findOf(query, ({ encounterDateTime }) => Number(DateUtil.parse(encounterDateTime)) === day)
  }

  /** The patient's encounters of the default type with one of these providers. */
  private async findOf(
    { patientUuid, providerUuids }: EncounterQuery,
    isSought: (encounter: EncounterTransaction) => boolean,
  ): Promise<readonly EncounterTransaction[]> {
    const { offlineEncounterServiceStrategy: local } = this.services
    const type = (await local.getDefaultEncounterType())?.data
    const found: EncounterTransaction[] = []
    for (const { encounter } of await local.getEncountersByPatientUuid(patientUuid, { withoutObservations: true })) {
      const { encounterType, encounterUuid, providers } = encounter
      const isTheirs = providers?.some(({ uuid }) => providerUuids.includes(uuid))
      if (isTheirs && encounterType?.toUpperCase() === type?.toUpperCase() && isSought(encounter))
        found.push((await local.getStored(encounterUuid)) ?? encounter)
    }
    return found
  }

  async findByEncounterUuid(encounterUuid: string) {
    const stored = await this.services.offlineEncounterServiceStrategy.getStored(encounterUuid)
    return stored ? { data: stored } : emptyResults()
  }

  async hasUnsent(patientUuid: string): Promise<boolean> {
    const { eventQueue, offlineEncounterServiceStrategy: local } = this.services
    // Several sections of a dashboard ask, and a tablet hands over a long history as one text each time.
    if (await eventQueue.isEmpty()) return false
    const stored = await local.getEncountersByPatientUuid(patientUuid, { withoutObservations: true })
    const uuids = stored.map(({ encounter }) => encounter.encounterUuid)
    return (await eventQueue.unsentAmong(storeOf(this.services).getCurrentDbName() ?? '', uuids)).size > 0
  }

  delete = emptyResults
  search = emptyResults
  discharge = emptyResults
  getEncountersForEncounterType = emptyResults
  getDigitized = emptyResults
}
