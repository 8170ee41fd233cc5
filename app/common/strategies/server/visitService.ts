/*
 * Reads, creates, changes and ends visits on the server. Methods about one known visit either put
 * its uuid into the path through `addressOf` or send it as the `visitUuid` parameter to an address
 * of its own. The methods return the promise of `http` unchanged, so callers get the whole answer
 * and take `data` from it themselves.
 */
import { hasList } from '../../page/http/answers'
import type { Results } from '../../records/common'
import type { EncounterDraft, VisitRecord } from '../../records/encounter'
import type { VisitDomainService } from '../domainServices'
import type { ServerServices } from './serverServices'

/**
 * Observations are asked for with three levels of `groupMembers` beneath them; anything nested
 * deeper is left out of the answer. `obsDatetime` is requested for the top observations and the
 * first level of members, not below that.
 */
const FULL_VISIT =
  'custom:(uuid,visitId,visitType,patient,encounters:(uuid,encounterType,voided,orders:(uuid,orderType,voided,concept:(uuid,set,name)),obs:(uuid,value,concept,obsDatetime,groupMembers:(uuid,concept:(uuid,name),obsDatetime,value:(uuid,name),groupMembers:(uuid,concept:(uuid,name),value:(uuid,name),groupMembers:(uuid,concept:(uuid,name),value:(uuid,name)))))))'

export class VisitService implements VisitDomainService {
  constructor(private readonly services: ServerServices) {}

  /**
   * An empty representation counts as none and gets the full one.
   */
  getVisit(uuid: string, representation?: string) {
    return this.services.http.get<VisitRecord>(this.addressOf(uuid), { params: { v: representation || FULL_VISIT } })
  }

  endVisit(visitUuid: string) {
    const { constants, http } = this.services
    // The second argument is the body. There is none here, as the visit is named in the query.
    return http.post(constants.endVisitUrl, undefined, { params: { visitUuid } })
  }

  endVisitAndCreateEncounter(visitUuid: string, encounter: EncounterDraft) {
    const { constants, http } = this.services
    return http.post(constants.endVisitAndCreateEncounterUrl, encounter, { params: { visitUuid } })
  }

  /**
   * Posting to the visit's own address changes that visit, whereas `createVisit` posts to the
   * address of all visits.
   */
  updateVisit(visitUuid: string, attributes: object) {
    return this.services.http.post(this.addressOf(visitUuid), attributes)
  }

  createVisit(visitDetails: object) {
    const { constants, http } = this.services
    return http.post<VisitRecord>(constants.visitUrl, visitDetails)
  }

  getVisitSummary(visitUuid: string) {
    const { constants, http } = this.services
    return http.get<object>(constants.visitSummaryUrl, { params: { visitUuid } })
  }

  getVisitType() {
    const { constants, http } = this.services
    return http.get<Results<object>>(constants.visitTypeUrl, { accepts: hasList('results') })
  }

  /**
   * The query is passed on as it is, so its property names are the parameter names the server
   * sees.
   */
  search(query: { readonly patient: string; readonly v?: string; readonly includeInactive?: boolean }) {
    const { constants, http } = this.services
    return http.get<Results<VisitRecord>>(constants.visitUrl, { params: query, accepts: hasList('results') })
  }

  private addressOf = (uuid: string) => `${this.services.constants.visitUrl}/${encodeURIComponent(uuid)}`
}
