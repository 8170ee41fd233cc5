import { refusedDrugOrders } from '../../domain/merge/drugs/drugEnds'
import { withPresentTimes } from '../../domain/merge/drugs/presentTimes'
import { DrugOrder } from '../../domain/orders/drugOrder'
import {
  drugOrdersOf,
  isRunning,
  OTHER_ACTIVE,
  timesTaken,
  withoutReplaced,
} from '../../domain/orders/drugs/savedOrders'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { DrugOrderRecord, EncounterTransaction } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { TreatmentDomainService } from '../domainServices'
import { emptyRecord, noOrders } from '../fixedAnswers'
import { type CountedVisit, countedVisits, latestVisits } from './countedVisits'
import type { VisitService } from './visitService'

interface Services extends StoreChoice {
  readonly visitService: Pick<VisitService, 'search'>
}

/** The orders of an encounter, each with who prescribed it and when its visit began. */
function ordersOf(encounter: EncounterTransaction, startDateTime?: DateValue): DrugOrder[] {
  const [provider] = encounter.providers ?? []
  const origin = { provider, creatorName: provider?.name, visit: { startDateTime } }
  return drugOrdersOf(encounter)
    .filter(({ voided }) => !voided)
    .map(order => DrugOrder.create({ ...order, ...origin }))
}

/** The drug orders that the server refuses get a mark. */
function withRefusals(encounters: readonly EncounterTransaction[]): EncounterTransaction[] {
  return encounters.map(encounter => {
    const refused = refusedDrugOrders(encounter, encounters)
    const marked = (order: DrugOrderRecord) => (refused.includes(order) ? { ...order, isRefused: true } : order)
    return refused.length > 0 ? { ...encounter, drugOrders: encounter.drugOrders?.map(marked) } : encounter
  })
}

const ordersIn = (visits: readonly CountedVisit[]) =>
  visits.flatMap(({ encounters, startDatetime }) => encounters.flatMap(each => ordersOf(each, startDatetime)))

export class TreatmentService implements TreatmentDomainService {
  constructor(private readonly services: Services) {}

  /** The orders of the given visits, or else of the patient's newest ones, the newest first. */
  async getPrescribedAndActiveDrugOrders(
    patientUuid: string,
    numberOfVisits?: number | null,
    getOtherActive?: boolean | null,
    visitUuids?: readonly string[] | null,
  ) {
    const [{ data }, stored] = await Promise.all([
      this.services.visitService.search({ patient: patientUuid }),
      storeOf(this.services).getEncountersByPatientUuid(patientUuid, { withoutObservations: true }),
    ])
    const encounters = withPresentTimes(stored.map(({ encounter }) => encounter))
    const visits = countedVisits(encounters, data.results)
    const given = visitUuids?.filter(Boolean) ?? []
    const wanted = given.length
      ? visits.filter(({ uuid = '' }) => given.includes(uuid))
      : latestVisits(visits, numberOfVisits)
    const timeTaken = timesTaken(encounters.flatMap(drugOrdersOf).filter(({ voided }) => !voided))
    const shown = (of: readonly CountedVisit[]) =>
      withoutReplaced(ordersIn(of)).map(order => Object.assign(order, timeTaken(order)))
    const others = getOtherActive ? shown(visits.filter(visit => !wanted.includes(visit))) : []
    const active = others.filter(order => isRunning(order, DateUtil.now()))
    const lists = { visitDrugOrders: shown(wanted), ...(active.length > 0 && { [OTHER_ACTIVE]: active }) }
    return { data: visits.length ? lists : {} }
  }

  /**
   * From every stored encounter, sent or not: what was prescribed a minute ago must not be prescribed again. What the
   * server refuses, stops included, is among them until somebody has settled it, even if its time is over.
   */
  async getActiveDrugOrders(patientUuid: string) {
    const [orders, now] = [await this.getDrugOrdersOfAllTime(patientUuid), DateUtil.now()]
    return withoutReplaced(orders).filter(order => order.isRefused || isRunning(order, now))
  }

  async getDrugOrdersOfAllTime(patientUuid: string) {
    const stored = await storeOf(this.services).getEncountersByPatientUuid(patientUuid, { withoutObservations: true })
    return withRefusals(withPresentTimes(stored.map(({ encounter }) => encounter))).flatMap(encounter =>
      ordersOf(encounter),
    )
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
}
