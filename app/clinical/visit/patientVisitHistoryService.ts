/*
 * Loads a patient's visits, ended ones included, and picks out the active one of the given
 * location.
 */
import { type VisitHistory, VisitHistoryEntry } from '../../common/domain/visits/visitHistory'
import type { VisitDomainService } from '../../common/strategies/domainServices'

const FIELDS = 'custom:(uuid,visitType,startDatetime,stopDatetime,location,encounters:(uuid))'

export class PatientVisitHistoryService {
  constructor(private readonly services: { readonly visitService: Pick<VisitDomainService, 'search'> }) {}

  async getVisitHistory(patientUuid: string, visitLocationUuid?: string | null): Promise<VisitHistory> {
    const { data } = await this.services.visitService.search({ patient: patientUuid, v: FIELDS, includeInactive: true })
    // The order of the results is kept: VisitController steps through the visits by position and
    // takes the first as the newest.
    const visits = data.results.map(visit => new VisitHistoryEntry(visit))
    const activeVisit = visits.find(visit => visit.isActive() && visit.isFromCurrentLocation(visitLocationUuid))
    return { visits, activeVisit }
  }
}
