import type { Sql, SqlRow } from './sql'
import { fold } from './typedText'

/**
 * What a patient is found by, in one row for each patient, newest first.
 *
 * `patient_search` holds the texts, each value on a line of its own. Its key is made from the creation time, so reading it
 * backwards gives the newest patients first without sorting. `patient_text` indexes every three characters of these texts.
 * It must be filled in the order of its own numbers (`entry`), or each patient costs a hundred times as much.
 */
export function createPatientIndex(sql: Sql): void {
  sql.run(`CREATE TABLE patient_search (position INTEGER PRIMARY KEY, entry INTEGER NOT NULL UNIQUE, patientUuid TEXT NOT NULL UNIQUE,
    names TEXT NOT NULL, identifiers TEXT NOT NULL, attributes TEXT NOT NULL, address TEXT NOT NULL)`)
  sql.run(`CREATE VIRTUAL TABLE patient_text USING fts5 (names, identifiers, attributes, address,
    tokenize = 'trigram case_sensitive 1', detail = column, content = '', contentless_delete = 1)`)
}

/** Room for this many patients created in the same millisecond. */
const POSITIONS = 1000
export const firstPosition = (time: number): number => time * POSITIONS

const lines = (values: readonly unknown[]) => values.filter(value => value !== null && value !== undefined && value !== '').map(value => fold(String(value)))

export interface SearchTexts {
  readonly names: readonly unknown[]
  readonly identifiers: readonly unknown[]
  readonly attributes: readonly unknown[]
  readonly address: readonly unknown[]
}

export function indexPatient(sql: Sql, patientUuid: string, created: number, texts: SearchTexts): void {
  const columns = [texts.names, texts.identifiers, texts.attributes, texts.address].map(values => lines(values).join('\n'))
  const stored = sql.rows('SELECT * FROM patient_search WHERE patientUuid = ?', [patientUuid])[0]
  if (stored && isSame(stored, created, columns)) return
  if (stored) forget(sql, stored)
  const entry = next(sql, 'SELECT max(entry) AS last FROM patient_search', [], 0)
  const first = firstPosition(created)
  const position = next(sql, 'SELECT max(position) AS last FROM patient_search WHERE position BETWEEN ? AND ?', [first, first + POSITIONS - 1], first - 1)
  sql.run('INSERT INTO patient_search VALUES (?, ?, ?, ?, ?, ?, ?)', [position, entry, patientUuid, ...columns])
  sql.run('INSERT INTO patient_text (rowid, names, identifiers, attributes, address) VALUES (?, ?, ?, ?, ?)', [entry, ...columns])
}

const next = (sql: Sql, statement: string, values: readonly number[], none: number) => Number(sql.rows(statement, values)[0]?.last ?? none) + 1

const isSame = (stored: SqlRow, created: number, [names, identifiers, attributes, address]: readonly string[]) =>
  Math.floor(Number(stored.position) / POSITIONS) === created &&
  stored.names === names &&
  stored.identifiers === identifiers &&
  stored.attributes === attributes &&
  stored.address === address

export function removeFromIndex(sql: Sql, patientUuid: string): void {
  for (const stored of sql.rows('SELECT * FROM patient_search WHERE patientUuid = ?', [patientUuid])) forget(sql, stored)
}

function forget(sql: Sql, { entry, position }: SqlRow): void {
  sql.run('DELETE FROM patient_text WHERE rowid = ?', [entry ?? null])
  sql.run('DELETE FROM patient_search WHERE position = ?', [position ?? null])
}
