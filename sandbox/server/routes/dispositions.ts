/*
 * Lists the dispositions recorded in encounters, either for given visits or for a patient's
 * visits. Both routes only build a scope; within does the search for them.
 */
import { withoutVoidedNotes } from '../hospital/findings'
import type { Hospital } from '../hospital/hospital'
import { type EncounterScope, encountersIn } from '../hospital/recordSearch'
import { listed, type Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

/** Where patients went after a consultation. The hospital keeps no list of its beds. */
export const dispositionRoutes = (hospital: Hospital): Routes => {
  // An encounter holds at most one disposition. One that is missing or voided adds nothing, and
  // the rest lose their voided notes.
  const within = (scope: EncounterScope) =>
    encountersIn(hospital, scope).flatMap(({ disposition }) =>
      disposition && !disposition.voided ? [withoutVoidedNotes(disposition)] : [],
    )
  return {
    [`GET ${core}/disposition/visit`]: request => within({ visitUuids: request.req.queries('visitUuid') }),
    [`GET ${core}/disposition/patient`]: request => {
      const { patientUuid, numberOfVisits } = request.req.query()
      return within({ patientUuid, numberOfVisits: Number(numberOfVisits) })
    },
    [`GET ${V1}/beds`]: request => listed(request, []),
  }
}
