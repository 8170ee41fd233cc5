import type { AttributeTypeRow } from '../../../records/metadata'
import type { PatientIdentifier, PatientProfile, PatientRecord, PersonAttribute } from '../../../records/patient'
import { generateUuid } from '../../../util/uuid'
import { indexPatient, removeFromIndex } from './patientIndex'
import { addressFields } from './schema'
import type { Sql } from './sql'
import { IDENTIFIER_TAKEN, StoreFailure } from './storeFailure'
import { milliseconds, select, upsert } from './table'
import { tables } from './tables'

type Fields = Readonly<Record<string, unknown>>

/** Stores a patient with everything that it is found by, in place of what was stored. A voided one is marked and no longer found. */
export function createPatient(sql: Sql, profile: PatientProfile): void {
  const { patient } = profile
  sql.transaction(() => {
    if (patient.voided) return voidPatient(sql, patient.uuid)
    refuseTakenIdentifier(sql, patient)
    writePatient(sql, profile)
  })
}

function voidPatient(sql: Sql, uuid: string): void {
  sql.run('UPDATE patient SET voided = 1 WHERE uuid = ?', [uuid])
  sql.run('DELETE FROM patient_identifier WHERE patientUuid = ?', [uuid])
  removeFromIndex(sql, uuid)
}

function refuseTakenIdentifier(sql: Sql, { uuid, identifiers = [] }: PatientRecord): void {
  for (const { primaryIdentifier } of identifiers) {
    if (!primaryIdentifier) continue
    const holders = sql.rows('SELECT 1 FROM patient_identifier WHERE primaryIdentifier = ? AND patientUuid <> ? LIMIT 1', [String(primaryIdentifier), uuid])
    if (holders.length) {
      const reason = `Identifier ${identifiers[0]?.primaryIdentifier} is already in use by another patient`
      throw new StoreFailure(IDENTIFIER_TAKEN, `Patient failed to validate with reason: ${reason}`)
    }
  }
}

export function writePatient(sql: Sql, { patient, ...request }: PatientProfile): void {
  const { uuid, person } = patient
  const name = person.names?.[0] ?? (person.preferredName as Fields | undefined) ?? {}
  const address = person.addresses?.[0] ?? (person.preferredAddress as Fields | undefined) ?? {}
  const dateCreated = (person.auditInfo as Fields | undefined)?.dateCreated as string | undefined
  const names = { givenName: name.givenName, middleName: name.middleName, familyName: name.familyName }
  const { gender, birthdate } = person
  const requestJson = Object.keys(request).length ? request : null
  upsert(sql, tables.Patient, { ...names, gender, birthdate, dateCreated, voided: false, uuid, patientJson: patient, requestJson })
  upsert(sql, tables.PatientAddress, { ...address, patientUuid: uuid })
  indexPatient(sql, uuid, milliseconds(dateCreated) ?? 0, {
    names: Object.values(names),
    identifiers: writeIdentifiers(sql, uuid, patient.identifiers ?? []),
    attributes: writeAttributes(sql, uuid, person.attributes ?? []),
    address: addressFields.map(field => address[field]),
  })
}

function writeIdentifiers(sql: Sql, patientUuid: string, identifiers: readonly PatientIdentifier[]): (string | null)[] {
  sql.run('DELETE FROM patient_identifier WHERE patientUuid = ?', [patientUuid])
  return identifiers
    .filter(({ voided }) => !voided)
    .map(identifierJson => {
      const { identifierType: type, primaryIdentifier, extraIdentifiers } = identifierJson
      const { uuid: typeUuid, primary } = typeof type === 'object' ? type : { uuid: type, primary: undefined }
      const identifier = identifierJson.identifier || null
      upsert(sql, tables.PatientIdentifier, { typeUuid, identifier, primary, primaryIdentifier, extraIdentifiers, patientUuid, identifierJson })
      return identifier
    })
}

/** Attributes without a value or of unknown types are left to the patient's own record. */
function writeAttributes(sql: Sql, patientUuid: string, attributes: readonly PersonAttribute[]): unknown[] {
  sql.run('DELETE FROM patient_attribute WHERE patientUuid = ?', [patientUuid])
  return attributes
    .filter(({ voided }) => !voided)
    .map(({ uuid, attributeType, value }) => {
      const typeUuid = attributeType.uuid
      const attributeValue = value && typeof value === 'object' ? (value as Fields).display : value
      const type = sql.rows('SELECT attributeTypeId FROM patient_attribute_type WHERE uuid = ?', [typeUuid])[0]
      if (!type || attributeValue === null || attributeValue === undefined) return null
      upsert(sql, tables.PatientAttribute, { attributeTypeId: type.attributeTypeId, attributeValue, patientUuid, uuid: uuid ?? generateUuid(), typeUuid })
      return attributeValue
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

export function deletePatientData(sql: Sql, uuid: string): object {
  sql.transaction(() => {
    for (const table of ['patient_attribute', 'patient_address', 'patient_identifier']) sql.run(`DELETE FROM ${table} WHERE patientUuid = ?`, [uuid])
    sql.run('DELETE FROM patient WHERE uuid = ?', [uuid])
    removeFromIndex(sql, uuid)
  })
  return {}
}

export interface AttributeType {
  readonly uuid: string
  readonly name: string
  readonly format?: string | null
}

/** No type that was known any more. */
const GONE = -1

/** Replaces the list of types. Attributes refer to a type by its place in the list, so they follow it to its new place. */
export function insertAttributeTypes(sql: Sql, types: readonly AttributeType[]): void {
  sql.transaction(() => {
    sql.run('DELETE FROM patient_attribute_type')
    types.forEach(({ uuid, name, format }, attributeTypeId) => {
      upsert(sql, tables.PatientAttributeType, { attributeTypeId, attributeName: name, format, uuid })
    })
    const place = 'coalesce((SELECT attributeTypeId FROM patient_attribute_type type WHERE type.uuid = typeUuid), ?)'
    sql.run(`UPDATE patient_attribute SET attributeTypeId = ${place} WHERE attributeTypeId <> ${place}`, [GONE, GONE])
  })
}

export const getAttributeTypes = (sql: Sql): AttributeTypeRow[] =>
  select(sql, tables.PatientAttributeType, ['attributeTypeId', 'uuid', 'attributeName', 'format'])
