/**
 * What the patient search reads. A page that has just opened has nothing of the database in memory, and each piece that
 * is read takes time. So all that a patient is found by and listed with is copied into one row of `patient_search`.
 *
 * The rows are numbered in the order of creation (`position`): reading backwards gives the newest patients first, and
 * can stop when a page is full. `patient_text` tells, in the same order, who holds any three characters.
 */

import { withoutAccents } from '../../../../util/text/text'
import type { Sql } from '../sql/sql'
import type { AddressColumn } from '../tables/patientAddressDbService'
import type { Attribute } from '../tables/patientAttributeDbService'

/** The columns that hold what is searched: folded, without accents, each value on a line of its own. */
export type Searched = 'names' | 'identifiers' | 'attributes' | 'address'

type Text = string | null | undefined

/** Points in time are milliseconds. */
export interface ListedPatient {
  readonly uuid: string
  readonly givenName?: Text
  readonly middleName?: Text
  readonly familyName?: Text
  readonly gender: Text
  readonly birthdate: number | null
  readonly dateCreated: number
  readonly identifiers: readonly Text[]
  readonly primaryIdentifier: Text
  readonly extraIdentifiers: object | null | undefined
  readonly attributes: readonly Attribute[]
  readonly address: Readonly<Partial<Record<AddressColumn, string>>>
}

/**
 * The server tells the time of creation in seconds, and an import can give one second to everybody. These keep the
 * order they came in.
 */
const POSITIONS_OF_A_SECOND = 1_000_000

export const firstPositionAt = (time: number): number => Math.floor(time / 1000) * POSITIONS_OF_A_SECOND

const inLines = (values: readonly Text[]): string =>
  values.flatMap(value => (value ? withoutAccents(String(value)) : [])).join('\n')

export function indexPatient(sql: Sql, patient: ListedPatient): void {
  const { uuid, givenName, middleName, familyName, identifiers, attributes, address } = patient
  const listed = JSON.stringify(patient)
  const [stored] = sql.rows('SELECT position, listed FROM patient_search WHERE patientUuid = ?', [uuid])
  if (stored?.listed === listed) return
  if (stored) removeFromIndex(sql, uuid)
  const position = positionAt(sql, patient.dateCreated, Number(stored?.position))
  const texts = [
    [givenName, middleName, familyName],
    identifiers,
    attributes.map(({ value }) => value),
    Object.values(address),
  ].map(inLines)
  sql.run('INSERT INTO patient_search VALUES (?, ?, ?, ?, ?, ?, ?)', [position, uuid, ...texts, listed])
  sql.run('INSERT OR IGNORE INTO patient_text_due VALUES (?)', [position])
  sql.beforeCommit(indexDueTexts)
}

/** A patient keeps the former position if that is one of the same second. */
function positionAt(sql: Sql, created: number, former: number): number {
  const first = firstPositionAt(created)
  const last = first + POSITIONS_OF_A_SECOND - 1
  if (former >= first && former <= last) return former
  const [taken] = sql.rows(
    'SELECT position FROM patient_search WHERE position BETWEEN ? AND ? ORDER BY position DESC LIMIT 1',
    [first, last],
  )
  return taken ? Number(taken.position) + 1 : first
}

/**
 * `patient_text` must be filled in the order of its numbers, or each patient costs a hundred times as much. Downloads
 * come in any order.
 */
function indexDueTexts(sql: Sql): void {
  sql.run(`INSERT INTO patient_text (rowid, names, identifiers, attributes, address)
    SELECT position, names, identifiers, attributes, address FROM patient_search
    WHERE position IN (SELECT position FROM patient_text_due) ORDER BY position`)
  sql.run('DELETE FROM patient_text_due')
}

export function removeFromIndex(sql: Sql, patientUuid: string): void {
  sql.run('DELETE FROM patient_text WHERE rowid = (SELECT position FROM patient_search WHERE patientUuid = ?)', [
    patientUuid,
  ])
  sql.run('DELETE FROM patient_search WHERE patientUuid = ?', [patientUuid])
}

/** For the patients whose texts an earlier version folded otherwise. All have always folded plain letters alike. */
export function foldAgain(sql: Sql): void {
  const texts = "names || '\n' || identifiers || '\n' || attributes || '\n' || address"
  const rows = sql.rows(`SELECT ${texts} AS texts, listed FROM patient_search WHERE ${texts} GLOB ?`, ['*[^\n -~]*'])
  for (const { texts, listed } of rows) {
    if (
      String(texts)
        .split('\n')
        .every(line => withoutAccents(line) === line)
    )
      continue
    const patient: ListedPatient = JSON.parse(String(listed))
    removeFromIndex(sql, patient.uuid)
    indexPatient(sql, patient)
  }
}
