/*
 * Finds the bed a patient is assigned to and flattens the server's nested record into ward,
 * location and bed fields.
 */
import type { Http } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'bedFromVisit'>
  readonly http: Pick<Http, 'get'>
}

interface ServerBed {
  readonly bedId: number
  readonly bedNumber: string
  readonly physicalLocation: {
    readonly name?: string
    readonly parentLocation?: { readonly uuid: string; readonly display?: string } | null
  }
}

export class BedService {
  constructor(private readonly services: Services) {}

  /** Where the patient lies; nothing for one without a bed. */
  async getAssignedBedForPatient(patientUuid: string, visitUuid?: string | null) {
    // The visit and the search that takes it go together; without a visit the query has neither
    // and names just the patient.
    const ofVisit = visitUuid ? { visitUuid, s: 'bedDetailsFromVisit' } : {}
    const params = { patientUuid, v: 'full', ...ofVisit }
    const { data } = await this.services.http.get<Results<ServerBed>>(this.services.constants.bedFromVisit, {
      params,
    })
    // The first result counts and further ones are ignored. An empty list gives undefined.
    const [bed] = data.results
    if (!bed) return undefined
    const { name, parentLocation } = bed.physicalLocation
    // A location without a parent still yields the bed, with `wardName` and `wardUuid` undefined.
    return {
      wardName: parentLocation?.display,
      wardUuid: parentLocation?.uuid,
      physicalLocationName: name,
      bedNumber: bed.bedNumber,
      bedId: bed.bedId,
    }
  }
}
