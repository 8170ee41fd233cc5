import type { PatientSearchRow } from '../../../../records/patientSearch'
import { DateUtil } from '../../../../util/dateUtil'
import { tables } from '../schema/tables'
import { select } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { type AddressColumn, getAddressValue } from '../tables/patientAddressDbService'
import { getAttributes } from '../tables/patientAttributeDbService'

const PERSON = ['uuid', 'givenName', 'middleName', 'familyName', 'gender', 'birthdate', 'dateCreated'] as const
const NO_ATTRIBUTE = { attributeName: null, attributeValue: null, attributeFormat: null }

/** What a list shows of a patient. */
export function searchRow(sql: Sql, uuid: string, column: AddressColumn | undefined, now: Date): PatientSearchRow {
  const [person] = select<PatientSearchRow>(sql, tables.Patient, PERSON, 'WHERE uuid = ?', [uuid])
  return {
    ...person,
    age: person?.birthdate ? DateUtil.diffInYearsMonthsDays(person.birthdate, now).years : null,
    image: '../images/blank-user.png',
    ...identifiersOf(sql, uuid),
    ...attributesOf(sql, uuid),
    addressFieldValue: column ? inBothSpellings(column, getAddressValue(sql, uuid, column)) : {},
  }
}

function identifiersOf(sql: Sql, uuid: string): PatientSearchRow {
  interface Row {
    readonly primaryIdentifier: string | null
    readonly extraIdentifiers: object | null
  }
  const [row] = select<Row>(sql, tables.PatientIdentifier, ['primaryIdentifier', 'extraIdentifiers'], 'WHERE patientUuid = ? LIMIT 1', [uuid])
  return { identifier: row?.primaryIdentifier ?? null, extraIdentifiers: JSON.stringify(row?.extraIdentifiers ?? {}) }
}

function attributesOf(sql: Sql, uuid: string): PatientSearchRow {
  const attributes = getAttributes(sql, uuid)
  const values = Object.fromEntries(attributes.map(({ attributeName, attributeValue }) => [attributeName, attributeValue]))
  return { ...(attributes[0] ?? NO_ATTRIBUTE), customAttribute: JSON.stringify(values) }
}

function inBothSpellings(column: AddressColumn, value: string | null): Record<string, string | null> {
  const snakeCase = column.replace(/[A-Z]/g, letter => `_${letter.toLowerCase()}`)
  return { [column]: value, [snakeCase]: value }
}
