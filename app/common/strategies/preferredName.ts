import type { PatientRecord } from '../records/patient'

/**
 * A stored patient in the form that the server gives it: the first name and the first address are the preferred ones.
 */
export function withPreferred(patient: PatientRecord): PatientRecord {
  const { names, addresses } = patient.person
  return { ...patient, person: { ...patient.person, preferredName: names?.[0], preferredAddress: addresses?.[0] } }
}
