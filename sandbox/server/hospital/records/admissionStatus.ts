/*
 * Derives from a visit's encounters whether its patient was admitted or discharged, and adds that
 * to a copy of the visit as an attribute.
 */
import type { VisitRecord } from '../../../../app/common/records/encounter'
import type { Encounters } from './encounters'

/** What the server notes on a visit in which somebody was admitted. */
export function admissionStatus(visit: VisitRecord, encounters: Encounters): 'Admitted' | 'Discharged' | undefined {
  // The visit lends only the identifiers; the types come from the store, so a deleted encounter no
  // longer counts.
  const kinds = ((visit.encounters ?? []) as { uuid: string }[]).map(({ uuid }) => encounters.find(uuid)?.encounterType)
  if (!kinds.includes('ADMISSION')) return undefined
  // One discharge outweighs any number of admissions, whatever their order.
  return kinds.includes('DISCHARGE') ? 'Discharged' : 'Admitted'
}

export function withAdmissionStatus(visit: VisitRecord | undefined, encounters: Encounters) {
  const value = visit && admissionStatus(visit, encounters)
  if (!value) return visit
  const status = { value, attributeType: { name: 'Admission Status', display: 'Admission Status' } }
  return { ...visit, attributes: [...((visit.attributes ?? []) as object[]), status] }
}
