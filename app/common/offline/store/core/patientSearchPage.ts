/*
 * Builds the row that a list shows for one patient, from separate reads of the patient,
 * identifier, attribute and address tables. The search calls it for each patient on a page, so a
 * query added here runs up to fifty times per search. The search also uses the address column
 * found here for its own check.
 */
import type { PatientSearchRow } from '../../../records/patientSearch'
import { DateUtil } from '../../../util/dateUtil'
import { addressFields } from './schema'
import type { Sql } from './sql'
import { select } from './table'
import { tables } from './tables'

/** The address column that is meant, whichever way its name is written. Anything else names no column. */
export function addressColumn(name = ''): (typeof addressFields)[number] | undefined {
  // city_village becomes cityVillage, and cityVillage stays as it is.
  const camelCase = name.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())
  // The result is an entry of the list, never the caller's text, so it can be put into a
  // statement.
  return addressFields.find(field => field === camelCase)
}

const snakeCase = (name: string) => name.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)

interface PatientRow {
  readonly uuid: string
  readonly givenName: string | null
  readonly middleName: string | null
  readonly familyName: string | null
  readonly gender: string | null
  readonly birthdate: string | null
  readonly dateCreated: string
}

/**
 * Must be kept in step with PatientRow by hand, since plain strings are not checked against it.
 */
const patientColumns = ['uuid', 'givenName', 'middleName', 'familyName', 'gender', 'birthdate', 'dateCreated']

/** What a list shows of a patient. */
export function searchRow(sql: Sql, uuid: string, addressFieldName: string | undefined, now: Date): PatientSearchRow {
  // Without a stored patient the spread adds nothing and the age is null.
  const [patient] = select<PatientRow>(sql, tables.Patient, patientColumns, 'WHERE uuid = ?', [uuid])
  return {
    ...patient,
    age: patient?.birthdate ? DateUtil.diffInYearsMonthsDays(patient.birthdate, now).years : null,
    image: '../images/blank-user.png',
    ...identifiersOf(sql, uuid),
    ...attributesOf(sql, uuid),
    addressFieldValue: addressOf(sql, uuid, addressColumn(addressFieldName)),
  }
}

function identifiersOf(sql: Sql, uuid: string): PatientSearchRow {
  interface Row {
    readonly primaryIdentifier: string | null
    readonly extraIdentifiers: Readonly<Record<string, string>> | null
  }
  // One row is enough, as writePatient too takes the primary and extra identifiers from the first.
  const [row] = select<Row>(sql, tables.PatientIdentifier, ['primaryIdentifier', 'extraIdentifiers'], 'WHERE patientUuid = ? LIMIT 1', [uuid])
  return { identifier: row?.primaryIdentifier ?? null, extraIdentifiers: JSON.stringify(row?.extraIdentifiers ?? {}) }
}

function attributesOf(sql: Sql, uuid: string): PatientSearchRow {
  const rows = sql.rows(
    `SELECT attributeName, attributeValue, format AS attributeFormat FROM patient_attribute
      JOIN patient_attribute_type USING (attributeTypeId) WHERE patientUuid = ?`,
    [uuid],
  )
  // When two attributes share a name, the later row wins.
  const values = Object.fromEntries(rows.map(({ attributeName, attributeValue }) => [attributeName, attributeValue]))
  // The first attribute's own columns go along beside the JSON of them all. Without attributes the
  // JSON is {}.
  return { ...rows[0], customAttribute: JSON.stringify(values) }
}

function addressOf(sql: Sql, uuid: string, column: string | undefined): Record<string, string | null> {
  if (!column) return {}
  const [row] = select<Record<string, string | null>>(sql, tables.PatientAddress, [column], 'WHERE patientUuid = ?', [uuid])
  // The value stands under both spellings, such as cityVillage and city_village. A column without
  // capitals gives a single key.
  return { [column]: row?.[column] ?? null, [snakeCase(column)]: row?.[column] ?? null }
}
