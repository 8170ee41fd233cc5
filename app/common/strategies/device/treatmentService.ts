import { DrugOrder } from '../../domain/orders/drugOrder'
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { EncounterTransaction } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dateUtil'
import type { TreatmentDomainService } from '../domainServices'
import { emptyRecord } from '../fixedAnswers'

type Visits = Awaited<ReturnType<ReturnType<typeof storeOf>['getVisitsByPatientUuid']>>

const isPrescribed = ({ action, voided }: { readonly action?: string | null; readonly voided?: boolean }) => action !== 'DISCONTINUE' && !voided
const time = ({ encounterDateTime }: EncounterTransaction) => Number(DateUtil.parse(encounterDateTime as DateValue))

export class TreatmentService implements TreatmentDomainService {
  constructor(private readonly services: StoreChoice) {}

  /** The orders of the given visits, or else of the patient's newest ones. What was not sent yet has no visit: it counts to the latest. */
  async getPrescribedAndActiveDrugOrders(
    patientUuid: string,
    numberOfVisits?: number | null,
    _getOtherActive?: boolean | null,
    visitUuids?: readonly string[] | null,
  ) {
    const store = storeOf(this.services)
    const given = visitUuids?.filter(Boolean) ?? []
    const newest = await store.getVisitsByPatientUuid(patientUuid, given.length ? Number.MAX_SAFE_INTEGER : (numberOfVisits as number))
    const wanted = given.length ? given : newest.map(({ uuid }) => uuid)
    const latest = newest[0]?.uuid
    const visitOf = ({ visitUuid }: EncounterTransaction) => visitUuid || latest
    const encounters = (await store.getEncountersByPatientUuid(patientUuid))
      .map(({ encounter }) => encounter)
      .filter(encounter => (latest ? wanted.includes(String(visitOf(encounter))) : !encounter.visitUuid))
      .sort((a, b) => time(b) - time(a))
    const orders = encounters.flatMap(encounter => this.ordersOf(encounter, newest, visitOf(encounter)))
    if (!latest && !orders.length) return { data: {} }
    const revised = new Set(orders.map(({ previousOrderUuid }) => previousOrderUuid))
    return { data: { visitDrugOrders: orders.filter(order => isPrescribed(order) && !revised.has(order.uuid ?? '')) } }
  }

  private ordersOf({ drugOrders, providers, encounterDateTime }: EncounterTransaction, visits: Visits, visitUuid: string | undefined): DrugOrder[] {
    const startDateTime = visits.length ? visits.find(({ uuid }) => uuid === visitUuid)?.startDatetime : encounterDateTime
    const origin = { provider: providers?.[0], creatorName: providers?.[0]?.name, visit: { startDateTime } }
    return (drugOrders ?? []).map(order => DrugOrder.create({ ...order, ...origin }))
  }

  getConfig() {
    return storeOf(this.services).getReferenceData('DrugOrderConfig')
  }

  async getNonCodedDrugConcept() {
    return (await storeOf(this.services).getReferenceData<string>('NonCodedDrugConcept'))?.data
  }

  getActiveDrugOrders = async (_patientUuid: string, _fromDate?: DateValue, _toDate?: DateValue): Promise<DrugOrder[]> => []
  getPrescribedDrugOrders = async (..._query: readonly unknown[]): Promise<DrugOrder[]> => []
  getAllDrugOrdersFor = async (..._query: readonly unknown[]): Promise<DrugOrder[]> => []
  voidDrugOrder = (_drugOrder: { readonly uuid?: string | null }) => emptyRecord()
}
