/*
 * Finds patients by typed text in two passes. SQL first picks candidates from the joined texts in
 * patient_search, newest first, helped by the trigram index when that narrows them enough. Checks
 * in code then turn away those whose match is spread over several identifiers or lies in another
 * attribute or address field than the one asked for. The walk ends once the page is full, and only
 * then are the rows to show read for the patients on it.
 */
import type { PatientSearchParameters, PatientSearchRow } from '../../../records/patientSearch'
import { DateUtil } from '../../../util/dateUtil'
import { firstPosition } from './patientIndex'
import { addressColumn, searchRow } from './patientSearchPage'
import type { Sql, SqlRow, SqlValue } from './sql'
import { fold, TypedText } from './typedText'

const PAGE = 50
/** When as many patients as this hold the typed text, reading from the newest on fills a page sooner than the index. */
const FEW = 500

/**
 * These names are pasted into the SQL and must be columns of both patient_search and patient_text.
 */
type Column = 'names' | 'identifiers' | 'attributes' | 'address'

interface Condition {
  readonly typed: TypedText
  /** The texts of which one must hold it. */
  readonly columns: readonly Column[]
}

/**
 * Missing or empty text makes no condition, so the empty pieces that double or trailing spaces
 * leave after the split do no harm.
 */
const condition = (typed: string | undefined, ...columns: readonly Column[]): Condition[] => (typed ? [{ typed: new TypedText(typed), columns }] : [])

/** The patients who meet every condition, newest first, at most fifty. */
export function searchPatients(sql: Sql, parameters: PatientSearchParameters, now: Date): PatientSearchRow[] {
  const { q, identifier, identifierPrefix, customAttribute, addressFieldValue, startIndex = 0 } = parameters
  const words = (q ?? '').split(' ').flatMap(word => condition(word, 'names', 'identifiers'))
  // The prefix counts only beside a typed identifier. Both then become conditions that one
  // identifier has to meet.
  const identifiers = [identifier, identifier && identifierPrefix].flatMap(typed => condition(typed, 'identifiers'))
  const attributes = condition(customAttribute, 'attributes')
  const address = condition(addressFieldValue, 'address')
  // Two texts can each match a different identifier. For a patient with ZAN1 and 44-1, the words
  // "ZAN" and "44" pass the SQL, but no single identifier holds both. One text alone needs no such
  // check.
  const checks = [
    ...(words.length + identifiers.length > 1 ? [(row: SqlRow) => oneIdentifierMeets(row, words, identifiers)] : []),
    ...attributes.map(
      ({ typed }) =>
        (row: SqlRow) =>
          holdsAttribute(sql, row, typed, parameters.patientAttributes ?? []),
    ),
    ...address.map(
      ({ typed }) =>
        (row: SqlRow) =>
          holdsAddress(sql, row, typed, addressColumn(parameters.addressFieldName)),
    ),
  ]
  const found: string[] = []
  const { statement, values } = candidates(sql, [...words, ...identifiers, ...attributes, ...address], since(parameters, now))
  // Skipped patients must be counted too: with startIndex 50 the walk goes on until 100 are found,
  // and the slice below drops the first 50.
  sql.walk(statement, values, row => {
    if (checks.every(check => check(row))) found.push(String(row.patientUuid))
    return found.length < startIndex + PAGE
  })
  return found.slice(startIndex).map(uuid => searchRow(sql, uuid, parameters.addressFieldName, now))
}

/**
 * Empty text means no limit, whereas 0 is a limit, namely the present moment.
 */
const since = ({ duration }: PatientSearchParameters, now: Date): number | undefined =>
  duration === undefined || duration === null || duration === '' ? undefined : DateUtil.subtractDays(now, Number(duration)).getTime()

/** All patients who can meet the conditions. Some of them may not: a patient's texts stand together here. */
function candidates(sql: Sql, conditions: readonly Condition[], time: number | undefined): { statement: string; values: SqlValue[] } {
  const clauses = conditions.map(({ columns }) => `(${columns.map(column => `${column} GLOB ?`).join(' OR ')})`)
  // The values must follow the question marks: by condition, then by column, then the time, then
  // the entries. A word and an attribute give three values, two for the word and one for the
  // attribute.
  const values: SqlValue[] = conditions.flatMap(({ typed, columns }) => columns.map(() => typed.glob))
  if (time !== undefined) {
    // Positions are creation times multiplied, so the limit is converted before it is compared. A
    // patient created earlier still qualifies through a later encounter.
    clauses.push('(position >= ? OR patientUuid IN (SELECT patientUuid FROM encounter WHERE encounterDateTime >= ?))')
    values.push(firstPosition(time), time)
  }
  const few = fewEntries(sql, conditions)
  // An empty list is truthy and gets its clause as well, so when the index finds nobody, no
  // patient is read.
  if (few) {
    clauses.push('entry IN (SELECT value FROM json_each(?))')
    values.push(JSON.stringify(few))
  }
  const where = clauses.length ? `WHERE ${clauses.join(' AND ')}` : ''
  return { statement: `SELECT patientUuid, names, identifiers FROM patient_search ${where} ORDER BY position DESC`, values }
}

/** Asks the index who holds every three characters of what was typed. Shorter texts are not in it. */
function fewEntries(sql: Sql, conditions: readonly Condition[]): SqlValue[] | undefined {
  // Trigrams "ram" and "ame" for a word become {names identifiers} : ("ram" AND "ame"). Quotes
  // inside a trigram are doubled so that they do not end the string.
  const query = conditions
    .filter(({ typed }) => typed.trigrams.length)
    .map(({ typed, columns }) => `{${columns.join(' ')}} : (${typed.trigrams.map(three => `"${three.replaceAll('"', '""')}"`).join(' AND ')})`)
    .join(' AND ')
  const rows = query ? sql.rows('SELECT rowid AS entry FROM patient_text WHERE patient_text MATCH ? LIMIT ?', [query, FEW]) : []
  // A full 500 rows may have been cut off by the limit, and using them would lose patients. 499 or
  // fewer are known to be complete.
  return query && rows.length < FEW ? rows.map(({ entry }) => entry ?? null) : undefined
}

/** All that was typed of names and identifiers must be found with one and the same identifier of the patient. */
function oneIdentifierMeets(row: SqlRow, words: readonly Condition[], identifiers: readonly Condition[]): boolean {
  // A word found in the names is settled. In "ram 44" the name may hold "ram", which leaves "44"
  // for an identifier.
  const missing = words.filter(({ typed }) => !typed.expression.test(String(row.names)))
  const left = [...missing, ...identifiers]
  return (
    !left.length ||
    String(row.identifiers)
      .split('\n')
      .some(identifier => left.every(({ typed }) => typed.expression.test(identifier)))
  )
}

/**
 * The attributes column mixes all types, so the value is looked up again under the named types. An
 * empty list of names matches no patient.
 */
function holdsAttribute(sql: Sql, { patientUuid }: SqlRow, typed: TypedText, typeNames: readonly string[]): boolean {
  const values = sql.rows(
    `SELECT attributeValue FROM patient_attribute JOIN patient_attribute_type USING (attributeTypeId)
      WHERE patientUuid = ? AND attributeName IN (SELECT value FROM json_each(?))`,
    [patientUuid ?? null, JSON.stringify(typeNames)],
  )
  return values.some(({ attributeValue }) => typed.expression.test(fold(String(attributeValue))))
}

function holdsAddress(sql: Sql, { patientUuid }: SqlRow, typed: TypedText, column: string | undefined): boolean {
  if (!column) return false
  // The column name is pasted in, which is why it has to come from addressColumn.
  const value = sql.rows(`SELECT ${column} AS value FROM patient_address WHERE patientUuid = ?`, [patientUuid ?? null])[0]?.value
  return typeof value === 'string' && typed.expression.test(fold(value))
}
