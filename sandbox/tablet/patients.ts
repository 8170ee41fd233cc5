/*
 * Stores a patient profile as the tablet does and reads it back. Checks, rows and the final JSON
 * belong to one order of steps: required values first, then a transaction that refuses taken
 * identifiers before it writes.
 */
import { writePatient } from '../../app/common/offline/store/core/patients'
import type { Sql } from '../../app/common/offline/store/core/sql/sql'
import { getPatientByUuid } from '../../app/common/offline/store/core/tables/patientDbService'
import { refuseTakenIdentifier } from '../../app/common/offline/store/core/tables/patientIdentifierDbService'
import type { PatientIdentifier, PatientProfile, PatientRecord } from '../../app/common/records/patient'
import { required } from './required'

/**
 * The type may come as an object or as its bare uuid; both compare alike afterwards.
 */
const typeOf = ({ identifierType: type }: PatientIdentifier) => (typeof type === 'object' ? type.uuid : type)

/** The rows of identifiers that the record no longer names stay until the patient is deleted. */
function withEarlierNumbers(sql: Sql, patient: PatientRecord): PatientRecord {
  const identifiers = patient.identifiers ?? []
  const types = identifiers.filter(({ voided }) => !voided).map(typeOf)
  const earlier = sql
    .rows('SELECT identifierJson FROM patient_identifier WHERE patientUuid = ?', [patient.uuid])
    .map(({ identifierJson }): PatientIdentifier => JSON.parse(String(identifierJson)))
  // If A and B are stored and the record names only a new A, the old B is added and the old A is
  // not.
  return { ...patient, identifiers: [...identifiers, ...earlier.filter(each => !types.includes(typeOf(each)))] }
}

/** Stores what is below `patient` alone, and no voided patient. Answers the patient as stored then. */
export function createPatient(sql: Sql, { patient }: PatientProfile): { readonly data: PatientProfile | undefined } {
  if (!patient.voided) {
    for (const { value, voided } of patient.person.attributes ?? []) if (!voided) required(value)
    sql.transaction(() => {
      refuseTakenIdentifier(sql, patient.uuid, patient.identifiers ?? [])
      writePatient(sql, { patient: withEarlierNumbers(sql, patient) })
      // The merged identifiers were for the rows only: the patient's JSON ends up as it was sent.
      sql.run('UPDATE patient SET patientJson = ? WHERE uuid = ?', [JSON.stringify(patient), patient.uuid])
    })
  }
  // For a voided patient this answers what was stored before, if anything.
  return { data: getPatientByUuid(sql, patient.uuid) }
}
