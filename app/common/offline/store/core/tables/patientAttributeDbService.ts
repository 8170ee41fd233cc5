import type { AttributeTypeRow } from '../../../../records/metadata'
import type { PersonAttribute } from '../../../../records/patient'
import { generateUuid } from '../../../../util/uuid'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

interface AttributeType {
  readonly uuid: string
  readonly name: string
  readonly format?: string | null
}

export interface Attribute {
  readonly typeUuid: string
  readonly value: string
}

/** The place of a type that has left the list. */
const GONE = -1

/**
 * Replaces the list of types. Attributes refer to a type by its place in the list, so they follow it to its new place.
 */
export function insertAttributeTypes(sql: Sql, types: readonly AttributeType[]): void {
  const before = getAttributeTypes(sql)
  const keepPlaces =
    before.length === types.length && before.every(({ attributeTypeId, uuid }) => types[attributeTypeId]?.uuid === uuid)
  sql.transaction(() => {
    sql.run('DELETE FROM patient_attribute_type')
    types.forEach(({ uuid, name, format }, attributeTypeId) => {
      upsert(sql, tables.PatientAttributeType, { attributeTypeId, attributeName: name, format, uuid })
    })
    // The list comes with every synchronisation, and seldom changed: then nobody should wait while all attributes are
    // read.
    if (keepPlaces) return
    const place = 'coalesce((SELECT attributeTypeId FROM patient_attribute_type type WHERE type.uuid = typeUuid), ?)'
    sql.run(`UPDATE patient_attribute SET attributeTypeId = ${place} WHERE attributeTypeId <> ${place}`, [GONE, GONE])
  })
}

export const getAttributeTypes = (sql: Sql) =>
  select<AttributeTypeRow>(sql, tables.PatientAttributeType, ['attributeTypeId', 'uuid', 'attributeName', 'format'])

/**
 * Replaces all of the patient's rows, and answers what they hold. Voided and empty attributes and those of unknown
 * types get none.
 */
export function insertAttributes(sql: Sql, patientUuid: string, attributes: readonly PersonAttribute[]): Attribute[] {
  deleteAttributes(sql, patientUuid)
  const stored: Attribute[] = []
  for (const { uuid, attributeType, value, voided } of attributes) {
    const attributeValue = value && typeof value === 'object' ? Reflect.get(value, 'display') : value
    if (voided || attributeValue === null || attributeValue === undefined) continue
    const [type] = sql.rows('SELECT attributeTypeId, uuid AS typeUuid FROM patient_attribute_type WHERE uuid = ?', [
      attributeType?.uuid ?? null,
    ])
    if (!type) continue
    upsert(sql, tables.PatientAttribute, { ...type, attributeValue, patientUuid, uuid: uuid ?? generateUuid() })
    stored.push({ typeUuid: attributeType.uuid, value: String(attributeValue) })
  }
  return stored
}

export const deleteAttributes = (sql: Sql, patientUuid: string): void =>
  sql.run('DELETE FROM patient_attribute WHERE patientUuid = ?', [patientUuid])
