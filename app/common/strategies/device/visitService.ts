import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { VisitRecord } from '../../records/encounter'
import { NotOnDevice } from '../../util/calls/notOnDevice'
import type { VisitDomainService } from '../domainServices'
import { emptyResultsRecord } from '../fixedAnswers'

/** The tablet's screens read the type of a visit as a text, the browser's as a record. */
function visitTypeAsShown(visit: VisitRecord, isAndroidApp: boolean): VisitRecord {
  const { visitType } = visit as { readonly visitType?: { readonly display?: string } }
  return isAndroidApp && visitType ? { ...visit, visitType: visitType.display } : visit
}

export class VisitService implements VisitDomainService {
  constructor(private readonly services: StoreChoice) {}

  async getVisitSummary(visitUuid: string) {
    const stored = await storeOf(this.services).getVisitByUuid(visitUuid)
    if (!stored) throw new NotOnDevice(`The visit ${visitUuid} is not on this device`)
    return { data: visitTypeAsShown(stored.visitJson, this.services.offlineService.isAndroidApp()) }
  }

  /** All stored visits of the patient, the newest first, whatever else is asked for. */
  async search({ patient }: { readonly patient: string }) {
    const visits = (await storeOf(this.services).getVisitDetailsByPatientUuid(patient)) ?? []
    return {
      data: { results: visits.map((visit): VisitRecord => (typeof visit === 'string' ? JSON.parse(visit) : visit)) },
    }
  }

  getVisit = emptyResultsRecord
  endVisit = emptyResultsRecord
  updateVisit = emptyResultsRecord
  createVisit = emptyResultsRecord
  getVisitType = emptyResultsRecord
}
