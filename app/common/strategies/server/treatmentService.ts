/*
 * Fetches a patient's drug orders from the server and voids single ones. The order queries go
 * through the private `get`, which joins a path to the drug order address and has the shape of the
 * answer checked. Prescribed and active orders are turned into `DrugOrder` objects, while
 * `getAllDrugOrdersFor` and `getDrugOrdersOfAllTime` hand back the plain records. The
 * configuration, the global property and voiding have addresses of their own and call `http`
 * directly. Nothing is kept between calls.
 */
import type { PageConfiguration } from '../../domain/diagnosisMapper'
import { DrugOrder } from '../../domain/orders/drugOrder'
import { isList, isRecord } from '../../page/http/answers'
import type { QueryValue, RequestOptions } from '../../page/http/http'
import type { DrugOrderRecord } from '../../records/encounter'
import type { DateValue } from '../../util/dates/dateUtil'
import type { TreatmentDomainService } from '../domainServices'
import type { Params, ServerServices } from './serverServices'

type Orders = readonly DrugOrderRecord[]

/**
 * For answers that hold several lists under names. Without entries the second test passes too,
 * since `every` is true for no values.
 */
const isRecordOfLists = (data: unknown) => isRecord(data) && Object.values(data).every(isList)

/**
 * A `Date` becomes an ISO string in UTC; strings, null and undefined pass through as they are. An
 * invalid `Date` makes `toISOString` throw a RangeError.
 */
const asQuery = (date: DateValue): QueryValue => (date && typeof date === 'object' ? date.toISOString() : date)

export class TreatmentService implements TreatmentDomainService {
  constructor(private readonly services: ServerServices & PageConfiguration) {}

  async getPrescribedAndActiveDrugOrders(
    patientUuid: string,
    numberOfVisits?: number | null,
    getOtherActive?: boolean | null,
    visitUuids?: readonly string[] | null,
    startDate?: DateValue,
    endDate?: DateValue,
    getEffectiveOrdersOnly?: boolean | '' | null,
  ) {
    // These dates are sent whatever the program's configuration says; `programDates` plays no part
    // here.
    const dates = { startDate: asQuery(startDate), endDate: asQuery(endDate) }
    const params = {
      patientUuid,
      numberOfVisits,
      getOtherActive,
      visitUuids: visitUuids ?? [],
      ...dates,
      getEffectiveOrdersOnly,
    }
    // The orders come grouped by name, so the default check for a plain list would not fit.
    const answer = await this.get<Readonly<Record<string, Orders>>>('/prescribedAndActive', params, isRecordOfLists)
    // Resolves to the whole answer with its `data` converted, unlike the other order queries,
    // which resolve to the data alone. Group names stay as the server sent them.
    return {
      ...answer,
      data: Object.fromEntries(
        Object.entries(answer.data).map(([name, orders]) => [name, orders.map(DrugOrder.create)]),
      ),
    }
  }

  getConfig() {
    const { constants, http } = this.services
    return http.get(constants.drugOrderConfigurationUrl, { accepts: isRecord })
  }

  async getNonCodedDrugConcept() {
    const { constants, http } = this.services
    // The value is read as plain text, so both the header and `asText` depart from the JSON calls.
    const options = {
      params: { property: 'drugOrder.drugOther' },
      headers: { Accept: 'text/plain' },
      asText: true,
    }
    return (await http.get<string>(constants.globalPropertyUrl, options)).data
  }

  async getActiveDrugOrders(patientUuid: string, fromDate?: DateValue, toDate?: DateValue) {
    // `map` hands `create` the index as a second argument and no `this`, which matters to anyone
    // who changes its signature.
    return (await this.get<Orders>('/active', { patientUuid, ...this.programDates(fromDate, toDate) })).data.map(
      DrugOrder.create,
    )
  }

  getDrugOrdersOfAllTime(patientUuid: string) {
    return this.getAllDrugOrdersFor(patientUuid)
  }

  async getPrescribedDrugOrders(
    patientUuid: string,
    includeActiveVisit?: boolean,
    numberOfVisits?: number,
    fromDate?: DateValue,
    toDate?: DateValue,
  ) {
    const params = { patientUuid, numberOfVisits, includeActiveVisit, ...this.programDates(fromDate, toDate) }
    return (await this.get<Orders>('', params)).data.map(DrugOrder.create)
  }

  async getAllDrugOrdersFor(
    patientUuid: string,
    includeConceptSet?: string | null,
    excludeConceptSet?: string | null,
    isActive?: boolean | null,
    patientProgramUuid?: string | null,
  ) {
    // An empty string or undefined becomes null here, as for the program below. `isActive` goes
    // through untouched, because `||` would turn false into null.
    const sets = { includeConceptSet: includeConceptSet || null, excludeConceptSet: excludeConceptSet || null }
    return (
      await this.get<Orders>('/drugOrderDetails', {
        patientUuid,
        ...sets,
        isActive,
        patientProgramUuid: patientProgramUuid || null,
      })
    ).data
  }

  async voidDrugOrder({ uuid }: { readonly uuid?: string | null }) {
    const { constants, http } = this.services
    // Encoding keeps the uuid within one path segment: `a/b` would become `a%2Fb`.
    return (await http.delete(`${constants.ordersUrl}/${encodeURIComponent(uuid ?? '')}`)).data
  }

  /** A program may show only what lies within its own dates. */
  private programDates(startDate: DateValue, endDate: DateValue): Params {
    // Looked up on every call, so the result follows the configuration as it is at that moment.
    const program = this.services.appService
      .getAppDescriptor()
      ?.getConfigValue<{ readonly showDetailsWithinDateRange?: boolean }>('program')
    // With the setting off or absent, dates given by the caller are dropped and the query has no
    // date limits.
    return program?.showDetailsWithinDateRange ? { startDate: asQuery(startDate), endDate: asQuery(endDate) } : {}
  }

  /**
   * `T` is merely asserted: `accepts` is the check made here, and its default is for a list. A
   * query with another kind of answer must pass its own check. An empty path asks the base address
   * itself.
   */
  private get<T>(path: string, params: Params, accepts: RequestOptions['accepts'] = isList) {
    const { constants, http } = this.services
    return http.get<T>(constants.zanvikDrugOrderUrl + path, { params, accepts })
  }
}
