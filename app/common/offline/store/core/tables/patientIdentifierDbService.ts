import type { PatientIdentifier } from '../../../../records/patient'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { identifierTaken } from '../storeFailure'

/** The server tells no capitals from small letters, and would refuse the second patient. */
const HOLDING = 'FROM patient_identifier WHERE primaryIdentifier = ? COLLATE NOCASE'

/** Fails when another patient holds this patient's primary identifier. */
export function refuseTakenIdentifier(sql: Sql, patientUuid: string, identifiers: readonly PatientIdentifier[]): void {
  for (const primary of new Set(identifiers.map(({ primaryIdentifier }) => primaryIdentifier))) {
    if (!primary) continue
    const holders = sql.rows(`SELECT 1 ${HOLDING} AND patientUuid <> ? LIMIT 1`, [primary, patientUuid])
    if (holders.length) throw identifierTaken(primary)
  }
}

/**
 * Whether two patients may hold a number for a while: it was typed here for one, and turns out to be the other's at the
 * server. That one must be on the device too, or whoever comes with the number is taken for the first. The server asks
 * for the correction.
 */
export function mayShareNumber(sql: Sql, patientUuid: string, identifiers: readonly PatientIdentifier[]): boolean {
  const own = identifiers.find(({ identifier, primaryIdentifier }) => identifier && identifier === primaryIdentifier)
  const holders = sql.rows(
    `SELECT patientUuid, identifierJson ->> 'uuid' AS given ${HOLDING} AND identifier = primaryIdentifier`,
    [own?.identifier ?? null],
  )
  const isHeldAlready = holders.some(holder => holder.patientUuid === patientUuid)
  return isHeldAlready || (Boolean(own?.uuid) && holders.every(({ given }) => !given))
}

/** Replaces all of the patient's rows; a voided identifier gets none. Answers the rows. */
export function insertPatientIdentifiers(sql: Sql, patientUuid: string, identifiers: readonly PatientIdentifier[]) {
  deleteIdentifiers(sql, patientUuid)
  const rows = identifiers.filter(({ voided }) => !voided).map(identifier => rowOf(patientUuid, identifier))
  for (const row of rows) upsert(sql, tables.PatientIdentifier, row)
  return rows
}

export const getPatientIdentifiersByPatientUuid = (sql: Sql, patientUuid: string) =>
  select<{ readonly identifierJson: PatientIdentifier }>(
    sql,
    tables.PatientIdentifier,
    ['identifierJson'],
    'WHERE patientUuid = ?',
    [patientUuid],
  )

function rowOf(patientUuid: string, identifierJson: PatientIdentifier) {
  const { identifier, identifierType: type, primaryIdentifier, extraIdentifiers } = identifierJson
  const [typeUuid, primary] = typeof type === 'string' ? [type, undefined] : [type?.uuid, type?.primary]
  return {
    typeUuid,
    primary,
    identifier: identifier || null,
    primaryIdentifier,
    extraIdentifiers,
    patientUuid,
    identifierJson,
  }
}

export const deleteIdentifiers = (sql: Sql, patientUuid: string): void =>
  sql.run('DELETE FROM patient_identifier WHERE patientUuid = ?', [patientUuid])
