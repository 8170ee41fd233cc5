import type { PatientProfile, PatientRecord } from '../../../../records/patient'
import { calendarDay } from '../../../../util/dates/calendarDay'
import { tables } from '../schema/tables'
import { milliseconds, select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { StoreFailure } from '../storeFailure'

/**
 * Writes the patient's own row, with what came beside the patient in the request, such as the photo. Answers who the
 * row says it is.
 */
export function insertPatientData(sql: Sql, { patient, ...beside }: PatientProfile) {
  const { names, preferredName, gender, birthdate, auditInfo } = patient.person
  const { givenName, middleName, familyName } = names?.[0] ?? preferredName ?? {}
  const dateCreated = milliseconds((auditInfo as { readonly dateCreated?: unknown } | null | undefined)?.dateCreated)
  if (dateCreated === null)
    throw new StoreFailure('refused', `Nothing tells when the patient ${patient.uuid} was created`)
  const person = {
    uuid: patient.uuid,
    givenName,
    middleName,
    familyName,
    gender,
    birthdate: milliseconds(calendarDay(birthdate)),
    dateCreated,
  }
  upsert(sql, tables.Patient, {
    ...person,
    voided: false,
    patientJson: patient,
    requestJson: withRelationships(sql, patient.uuid, beside),
  })
  return person
}

type Beside = Omit<PatientProfile, 'patient'>

/** Relationships are never sent, so a patient who comes from the server without any keeps those of the device. */
function withRelationships(sql: Sql, uuid: string, beside: Beside): Beside {
  if (beside.relationships) return beside
  const [row] = select<{ requestJson: Beside | null }>(sql, tables.Patient, ['requestJson'], 'WHERE uuid = ?', [uuid])
  const relationships = row?.requestJson?.relationships
  return Array.isArray(relationships) && relationships.length > 0 ? { ...beside, relationships } : beside
}

export function getPatientByUuid(sql: Sql, uuid: string): PatientProfile | undefined {
  interface Row {
    readonly patientJson: PatientRecord
    readonly requestJson: object | null
  }
  const [row] = select<Row>(sql, tables.Patient, ['patientJson', 'requestJson'], 'WHERE uuid = ? AND voided = 0', [
    uuid,
  ])
  return row && { patient: row.patientJson, ...row.requestJson }
}

export const markVoided = (sql: Sql, uuid: string): void =>
  sql.run('UPDATE patient SET voided = 1 WHERE uuid = ?', [uuid])

export const deletePatient = (sql: Sql, uuid: string): void => sql.run('DELETE FROM patient WHERE uuid = ?', [uuid])
