import { isList } from '../../page/http/answers'
import type { ObservationRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { ObservationDomainService } from '../domainServices'
import type { Params, ServerServices } from './serverServices'

export class ObservationsService implements ObservationDomainService {
  constructor(private readonly services: ServerServices) {}

  fetch(
    patientUuid: string,
    concept?: readonly string[] | null,
    scope?: string | null,
    numberOfVisits?: number | null,
    visitUuid?: string | null,
    obsIgnoreList?: readonly string[] | null,
    filterObsWithOrders?: boolean | null,
    patientProgramUuid?: string | null,
  ) {
    const range = visitUuid ? { visitUuid, scope } : { patientUuid, numberOfVisits, scope, patientProgramUuid }
    return this.list({
      concept: concept ?? [],
      obsIgnoreList: obsIgnoreList ?? [],
      filterObsWithOrders,
      ...range,
    })
  }

  getByUuid = (observationUuid: string) => this.get<ObservationRecord>({ observationUuid })
  fetchForEncounter = (encounterUuid: string, concept: readonly string[]) => this.list({ encounterUuid, concept })
  fetchForPatientProgram = (patientProgramUuid: string, concept: readonly string[], scope?: string) =>
    this.list({ patientProgramUuid, concept, scope })
  getObsRelationship = (targetObsUuid: string) =>
    this.get<object>({ targetObsUuid }, this.services.constants.obsRelationshipUrl)

  getObsInFlowSheet(
    patientUuid: string,
    conceptSet: string,
    groupByConcept?: string | null,
    orderByConcept?: string | null,
    conceptNames?: readonly string[] | null,
    numberOfVisits?: number | null,
    initialCount?: number | null,
    latestCount?: number | null,
    name?: string | null,
    startDate?: DateValue,
    endDate?: DateValue,
    enrollment?: string | null,
  ) {
    const groups = { patientUuid, conceptSet, groupByConcept, orderByConcept, conceptNames: conceptNames ?? [] }
    const counts = { numberOfVisits, initialCount, latestCount }
    const dates = {
      startDate: DateUtil.parseLongDateToServerFormat(startDate),
      endDate: DateUtil.parseLongDateToServerFormat(endDate),
    }
    return this.get<object>(
      { ...groups, ...counts, name, ...dates, enrollment },
      `${this.services.constants.observationsUrl}/flowSheet`,
    )
  }

  private list(params: Params) {
    const { constants, http } = this.services
    return http.get<readonly ObservationRecord[]>(constants.observationsUrl, { params, accepts: isList })
  }

  private get<T>(params: Params, url = this.services.constants.observationsUrl) {
    return this.services.http.get<T>(url, { params })
  }
}
