import type { PatientProfile, PatientRecord, PersonName, PersonRecord } from '../../../../records/patient'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export function namesOf({ names, preferredName }: PersonRecord): Pick<PersonName, 'givenName' | 'middleName' | 'familyName'> {
  const { givenName, middleName, familyName } = names?.[0] ?? preferredName ?? {}
  return { givenName, middleName, familyName }
}

export const dateCreatedOf = ({ auditInfo }: PersonRecord): unknown => (auditInfo as { readonly dateCreated?: unknown } | undefined)?.dateCreated

/** Writes the patient's own row, with what came beside the patient in the request, such as the photo. */
export function insertPatientData(sql: Sql, { patient, ...beside }: PatientProfile): void {
  const { uuid, person, voided } = patient
  upsert(sql, tables.Patient, {
    uuid,
    ...namesOf(person),
    gender: person.gender,
    birthdate: person.birthdate,
    dateCreated: dateCreatedOf(person),
    voided: Boolean(voided),
    patientJson: patient,
    requestJson: beside,
  })
}

export function getPatientByUuid(sql: Sql, uuid: string): PatientProfile | undefined {
  interface Row {
    readonly patientJson: PatientRecord
    readonly requestJson: object | null
  }
  const [row] = select<Row>(sql, tables.Patient, ['patientJson', 'requestJson'], 'WHERE uuid = ? AND voided = 0', [uuid])
  return row && { patient: row.patientJson, ...row.requestJson }
}

export const markVoided = (sql: Sql, uuid: string): void => sql.run('UPDATE patient SET voided = 1 WHERE uuid = ?', [uuid])

export const deletePatient = (sql: Sql, uuid: string): void => sql.run('DELETE FROM patient WHERE uuid = ?', [uuid])
