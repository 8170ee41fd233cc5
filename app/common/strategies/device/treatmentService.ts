import { DrugOrder } from '../../domain/orders/drugOrder'
import { drugOrdersOf, isRunning, timesTaken, withoutReplaced } from '../../domain/orders/drugs/savedOrders'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { EncounterTransaction } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { TreatmentDomainService } from '../domainServices'
import { emptyRecord, noOrders } from '../fixedAnswers'

interface Visit {
  readonly uuid: string
  readonly startDatetime: DateValue
}

const time = (value: DateValue) => Number(DateUtil.parse(value))

/**
 * An encounter that was not sent yet has no visit, and that of one just sent may not have arrived: both count to the
 * latest.
 */
function visitOf<V extends Visit>(
  { visitUuid, encounterDateTime }: EncounterTransaction,
  newestFirst: readonly V[],
): V | undefined {
  const [latest] = newestFirst
  const own = newestFirst.find(({ uuid }) => uuid === visitUuid)
  return own ?? (!visitUuid || time(encounterDateTime) >= time(latest?.startDatetime) ? latest : undefined)
}

/** The orders of an encounter, each with who prescribed it and when its visit began. */
function ordersOf(encounter: EncounterTransaction, startDateTime?: DateValue): DrugOrder[] {
  const [provider] = encounter.providers ?? []
  const origin = { provider, creatorName: provider?.name, visit: { startDateTime } }
  return drugOrdersOf(encounter)
    .filter(({ voided }) => !voided)
    .map(order => DrugOrder.create({ ...order, ...origin }))
}

export class TreatmentService implements TreatmentDomainService {
  constructor(private readonly services: StoreChoice) {}

  /** The orders of the given visits, or else of the patient's newest ones, the newest encounter first. */
  async getPrescribedAndActiveDrugOrders(
    patientUuid: string,
    numberOfVisits?: number | null,
    _getOtherActive?: boolean | null,
    visitUuids?: readonly string[] | null,
  ) {
    const store = storeOf(this.services)
    const [visits, stored] = await Promise.all([
      store.getVisitsByPatientUuid(patientUuid),
      store.getEncountersByPatientUuid(patientUuid, { withoutObservations: true }),
    ])
    const given = visitUuids?.filter(Boolean) ?? []
    const wanted = given.length
      ? visits.filter(({ uuid }) => given.includes(uuid))
      : visits.slice(0, numberOfVisits || undefined)
    const encounters = stored
      .map(({ encounter }) => encounter)
      .sort((a, b) => time(b.encounterDateTime) - time(a.encounterDateTime))
    const orders = encounters.flatMap(encounter => {
      // A patient who was registered on the device has prescriptions before having a visit.
      if (!visits.length) return ordersOf(encounter, encounter.encounterDateTime)
      const visit = visitOf(encounter, visits)
      return visit && wanted.includes(visit) ? ordersOf(encounter, visit.startDatetime) : []
    })
    const timeTaken = timesTaken(encounters.flatMap(drugOrdersOf).filter(({ voided }) => !voided))
    const visitDrugOrders = withoutReplaced(orders).map(order => Object.assign(order, timeTaken(order)))
    return { data: visits.length || orders.length ? { visitDrugOrders } : {} }
  }

  /** From every stored encounter, sent or not: what was prescribed a minute ago must not be prescribed again. */
  getActiveDrugOrders(patientUuid: string) {
    return this.runningAt(patientUuid, DateUtil.now())
  }

  async getDrugOrdersRunOut(patientUuid: string, since: Date) {
    const now = DateUtil.now()
    return (await this.runningAt(patientUuid, since)).filter(order => !isRunning(order, now))
  }

  getConfig() {
    return storeOf(this.services).getReferenceData('DrugOrderConfig')
  }

  async getNonCodedDrugConcept() {
    return (await storeOf(this.services).getReferenceData<string>('NonCodedDrugConcept'))?.data
  }

  getPrescribedDrugOrders = noOrders
  getAllDrugOrdersFor = noOrders
  voidDrugOrder = emptyRecord

  private async runningAt(patientUuid: string, moment: Date) {
    const stored = await storeOf(this.services).getEncountersByPatientUuid(patientUuid, { withoutObservations: true })
    const orders = withoutReplaced(stored.flatMap(({ encounter }) => ordersOf(encounter)))
    return orders.filter(order => isRunning(order, moment))
  }
}
