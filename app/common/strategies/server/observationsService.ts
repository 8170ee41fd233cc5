import { hasList, isList } from '../../page/http/answers'
import type { ObservationRecord } from '../../records/encounter'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ObservationDomainService } from '../domainServices'
import { type FlowSheetQuery, ObservationQueries, type ObservationQuery } from '../observationQueries'
import type { Params, ServerServices } from './serverServices'

export class ObservationsService extends ObservationQueries implements ObservationDomainService {
  constructor(private readonly services: ServerServices) {
    super()
  }

  find({ visitUuid, conceptNames, obsIgnoreList, filterObsWithOrders, ...query }: ObservationQuery) {
    const { patientUuid, numberOfVisits, scope, patientProgramUuid } = query
    const range = visitUuid ? { visitUuid, scope } : { patientUuid, numberOfVisits, scope, patientProgramUuid }
    return this.list({
      concept: conceptNames ?? [],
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

  findFlowSheet({ conceptNames, startDate, endDate, ...query }: FlowSheetQuery) {
    const dates = {
      startDate: DateUtil.parseLongDateToServerFormat(startDate),
      endDate: DateUtil.parseLongDateToServerFormat(endDate),
    }
    const { constants, http } = this.services
    return http.get<object>(`${constants.observationsUrl}/flowSheet`, {
      params: { ...query, conceptNames: conceptNames ?? [], ...dates },
      accepts: hasList('headers'),
    })
  }

  private list(params: Params) {
    const { constants, http } = this.services
    return http.get<readonly ObservationRecord[]>(constants.observationsUrl, { params, accepts: isList })
  }

  private get<T>(params: Params, url = this.services.constants.observationsUrl) {
    return this.services.http.get<T>(url, { params })
  }
}
