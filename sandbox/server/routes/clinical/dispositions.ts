/*
 * Answers where patients were sent, by visit or by patient, and which bed belongs to a visit.
 * Dispositions are read out of the encounters in scope; beds are kept apart, under the uuid of the
 * visit.
 */
import type { Hospital } from '../../hospital/hospital'
import { withoutVoidedNotes } from '../../hospital/records/findings'
import { type EncounterScope, encountersIn } from '../../hospital/records/recordSearch'
import { uuidOf } from '../../hospital/seed'
import { listed, type Routes } from '../../http/answers'
import { core, V1 } from '../../http/paths'

/** Where patients went after a consultation. And where those lie who were admitted. */
export const dispositionRoutes = (hospital: Hospital): Routes => {
  // Encounters without a disposition, or with a voided one, add nothing to the list.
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
    [`GET ${V1}/beds`]: request => {
      // Without a visitUuid the first visit of the patient is used. This default reads
      // patientUuid, which therefore has to be unpacked before it.
      const { patientUuid = '', visitUuid = hospital.visits.of(patientUuid)[0]?.uuid ?? '' } = request.req.query()
      const bed = hospital.beds.get(visitUuid)
      const physicalLocation = bed && {
        name: bed.ward,
        parentLocation: { uuid: uuidOf('ward', bed.ward), display: bed.ward },
      }
      return listed(request, bed ? [{ bedId: 1, bedNumber: bed.bedNumber, physicalLocation }] : [])
    },
  }
}
