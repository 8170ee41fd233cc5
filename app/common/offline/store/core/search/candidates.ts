import type { Sql, SqlRow, SqlValue } from '../sql/sql'
import type { Searched } from './patientIndex'
import type { TypedText } from './typedText'

export interface Condition {
  readonly typed: TypedText
  /** The texts of which one must hold it. */
  readonly columns: readonly Searched[]
}

interface Clause {
  readonly text: string
  readonly values: readonly SqlValue[]
}

/** When as many patients as this hold the typed text, reading from the newest on fills a page sooner than the index. */
const MANY = 2000

/**
 * Visits, newest first, all patients who can meet the conditions, until `visit` answers false. Some of them may not: all of a
 * patient's identifiers stand together here, and so do the attributes and the parts of the address.
 */
export function walkCandidates(sql: Sql, conditions: readonly Condition[], seenSince: number | undefined, visit: (row: SqlRow) => boolean): void {
  const clauses = [...amongFew(sql, conditions), ...conditions.map(holding), ...seenLately(seenSince)]
  const where = clauses.length ? `WHERE ${clauses.map(({ text }) => `(${text})`).join(' AND ')}` : ''
  const values = clauses.flatMap(({ values }) => values)
  sql.walk(`SELECT patientUuid, names, identifiers FROM patient_search ${where} ORDER BY created DESC, entry DESC`, values, visit)
}

const holding = ({ typed, columns }: Condition): Clause => ({
  text: columns.map(column => `${column} GLOB ?`).join(' OR '),
  values: columns.map(() => typed.glob),
})

function seenLately(since: number | undefined): Clause[] {
  if (since === undefined) return []
  return [{ text: 'created >= ? OR patientUuid IN (SELECT patientUuid FROM encounter WHERE encounterDateTime >= ?)', values: [since, since] }]
}

/** Asks the index who holds every three characters of what was typed. Shorter texts are not in it. */
function amongFew(sql: Sql, conditions: readonly Condition[]): Clause[] {
  const terms = conditions.flatMap(({ typed, columns }) => typed.trigrams.map(three => `{${columns.join(' ')}} : "${three.replaceAll('"', '""')}"`))
  if (!terms.length) return []
  const [holders] = sql.rows(
    'SELECT count(*) AS count, json_group_array(entry) AS entries FROM (SELECT rowid AS entry FROM patient_text WHERE patient_text MATCH ? LIMIT ?)',
    [terms.join(' AND '), MANY],
  )
  if (!holders || holders.count === MANY) return []
  return [{ text: 'entry IN (SELECT value FROM json_each(?))', values: [String(holders.entries)] }]
}
