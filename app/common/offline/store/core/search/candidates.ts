import type { Sql, SqlValue } from '../sql/sql'
import { firstPositionAt, type ListedPatient, type Searched } from './patientIndex'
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

/** Those who hold the groups of three characters that were typed. */
const BY_TRIGRAMS = {
  from: 'patient_text CROSS JOIN patient_search patient ON position = patient_text.rowid',
  order: 'patient_text.rowid',
}
/** When nothing that long was typed. The index has the searched texts alone, so there is less to read. */
const EVERYBODY = { from: 'patient_search patient INDEXED BY searchTexts', order: 'position' }

/**
 * Visits, newest first, all patients who can meet the conditions, until `visit` answers false. Some of them may not:
 * all of a patient's identifiers stand together here, and so do the attributes and the parts of the address.
 */
export function walkCandidates(
  sql: Sql,
  conditions: readonly Condition[],
  seenSince: number | undefined,
  visit: (patient: ListedPatient) => boolean,
): void {
  const trigrams = holdingTrigrams(conditions)
  const { from, order } = trigrams.length ? BY_TRIGRAMS : EVERYBODY
  const clauses = [...trigrams, ...conditions.map(holding), ...seenLately(seenSince)]
  const where = clauses.length ? `WHERE ${clauses.map(({ text }) => `(${text})`).join(' AND ')}` : ''
  const values = clauses.flatMap(({ values }) => values)
  sql.walk(`SELECT listed FROM ${from} ${where} ORDER BY ${order} DESC`, values, ({ listed }) =>
    visit(JSON.parse(String(listed))),
  )
}

function holdingTrigrams(conditions: readonly Condition[]): Clause[] {
  const terms = conditions.flatMap(({ typed, columns }) =>
    typed.trigrams.map(three => `{${columns.join(' ')}} : "${three.replaceAll('"', '""')}"`),
  )
  return terms.length ? [{ text: 'patient_text MATCH ?', values: [terms.join(' AND ')] }] : []
}

const holding = ({ typed, columns }: Condition): Clause => ({
  text: columns.map(column => `patient.${column} GLOB ?`).join(' OR '),
  values: columns.map(() => typed.glob),
})

function seenLately(since: number | undefined): Clause[] {
  if (since === undefined) return []
  return [
    {
      text: 'position >= ? OR patientUuid IN (SELECT patientUuid FROM encounter WHERE encounterDateTime >= ?)',
      values: [firstPositionAt(since), since],
    },
  ]
}
