/**
 * What a patient is found by. `patient_search` has one row for each patient, with each value on a line of its own. The rows lie in
 * the order of creation, so reading backwards gives the newest patients first without sorting. `patient_text` tells who holds any
 * three characters. It must be filled in the order of its own numbers (`entry`), or each patient costs a hundred times as much.
 */
import type { Sql, SqlRow } from '../sql/sql'
import { fold } from './typedText'

const SEARCHED = ['names', 'identifiers', 'attributes', 'address'] as const
export type Searched = (typeof SEARCHED)[number]

const inLines = (values: readonly unknown[]): string =>
  values
    .filter(value => value !== null && value !== undefined && value !== '')
    .map(value => fold(String(value)))
    .join('\n')

const rowOf = (sql: Sql, patientUuid: string): SqlRow | undefined => sql.rows('SELECT * FROM patient_search WHERE patientUuid = ?', [patientUuid])[0]

export function indexPatient(sql: Sql, patientUuid: string, created: number | null, values: Readonly<Record<Searched, readonly unknown[]>>): void {
  const texts = SEARCHED.map(column => inLines(values[column]))
  const stored = rowOf(sql, patientUuid)
  if (stored?.created === created && SEARCHED.every((column, place) => stored[column] === texts[place])) return
  if (stored) removeFromIndex(sql, patientUuid)
  const entry = Number(sql.rows('SELECT max(entry) AS last FROM patient_search')[0]?.last) + 1
  sql.run('INSERT INTO patient_search VALUES (?, ?, ?, ?, ?, ?, ?)', [created, entry, patientUuid, ...texts])
  sql.run('INSERT INTO patient_text (rowid, names, identifiers, attributes, address) VALUES (?, ?, ?, ?, ?)', [entry, ...texts])
}

export function removeFromIndex(sql: Sql, patientUuid: string): void {
  sql.run('DELETE FROM patient_text WHERE rowid = (SELECT entry FROM patient_search WHERE patientUuid = ?)', [patientUuid])
  sql.run('DELETE FROM patient_search WHERE patientUuid = ?', [patientUuid])
}
