import type { PatientSearchParameters, PatientSearchRow } from '../../../../records/patientSearch'
import { DateUtil } from '../../../../util/dateUtil'
import type { Sql, SqlRow } from '../sql/sql'
import { addressColumn, getAddressValue } from '../tables/patientAddressDbService'
import { getAttributes } from '../tables/patientAttributeDbService'
import { type Condition, walkCandidates } from './candidates'
import type { Searched } from './patientIndex'
import { searchRow } from './searchRow'
import { TypedText } from './typedText'

const PAGE = 50

/** Nothing typed is no condition. */
const condition = (typed: string | undefined, ...columns: readonly Searched[]): Condition[] => (typed ? [{ typed: new TypedText(typed), columns }] : [])

/** The patients who meet every condition, newest first, at most fifty. */
export function searchPatients(sql: Sql, parameters: PatientSearchParameters, now: Date): PatientSearchRow[] {
  const { q, identifier, identifierPrefix, customAttribute, patientAttributes, addressFieldName, addressFieldValue } = parameters
  const words = (q ?? '').split(' ').flatMap(word => condition(word, 'names', 'identifiers'))
  const identifiers = identifier ? [...condition(identifier, 'identifiers'), ...condition(identifierPrefix, 'identifiers')] : []
  const attributes = condition(customAttribute, 'attributes')
  const address = condition(addressFieldValue, 'address')
  const column = addressColumn(addressFieldName)
  const meetsAll = (row: SqlRow, uuid: string) =>
    oneIdentifierMeets(row, words, identifiers) &&
    attributes.every(({ typed }) => holdsAttribute(sql, uuid, typed, patientAttributes ?? [])) &&
    address.every(({ typed }) => column && typed.isIn(getAddressValue(sql, uuid, column)))

  const skipped = Number(parameters.startIndex ?? 0)
  const found: string[] = []
  walkCandidates(sql, [...words, ...identifiers, ...attributes, ...address], seenSince(parameters, now), row => {
    const uuid = String(row.patientUuid)
    if (meetsAll(row, uuid)) found.push(uuid)
    return found.length < skipped + PAGE
  })
  return found.slice(skipped).map(uuid => searchRow(sql, uuid, column, now))
}

function seenSince({ duration }: PatientSearchParameters, now: Date): number | undefined {
  if (duration === undefined || duration === null || duration === '') return undefined
  return DateUtil.subtractDays(now, Number(duration)).getTime()
}

/** What was typed of identifiers, and the words that are in no name, must all be in one and the same identifier. */
function oneIdentifierMeets(row: SqlRow, words: readonly Condition[], identifiers: readonly Condition[]): boolean {
  const names = String(row.names).split('\n')
  const left = [...words.filter(({ typed }) => !names.some(name => typed.isIn(name))), ...identifiers]
  const held = String(row.identifiers).split('\n')
  return held.some(identifier => left.every(({ typed }) => typed.isIn(identifier)))
}

const holdsAttribute = (sql: Sql, uuid: string, typed: TypedText, typeNames: readonly string[]): boolean =>
  getAttributes(sql, uuid).some(({ attributeName, attributeValue }) => typeNames.includes(attributeName) && typed.isIn(attributeValue))
