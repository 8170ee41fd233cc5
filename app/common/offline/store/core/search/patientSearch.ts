import type { PatientSearchParameters, PatientSearchRow } from '../../../../records/patientSearch'
import { DateUtil } from '../../../../util/dates/dateUtil'
import type { Sql } from '../sql/sql'
import { addressColumn } from '../tables/patientAddressDbService'
import { getAttributeTypes } from '../tables/patientAttributeDbService'
import { type Condition, walkCandidates } from './candidates'
import type { ListedPatient, Searched } from './patientIndex'
import { searchRow } from './searchRow'
import { TypedText } from './typedText'

const PAGE = 50

/** Nothing typed is no condition. */
const condition = (typed: string | undefined, ...columns: readonly Searched[]): Condition[] =>
  typed ? [{ typed: new TypedText(typed), columns }] : []

const wordsOf = (typed: string | undefined) => (typed ?? '').split(/\s/)

/** The patients who meet every condition, newest first, at most fifty. */
export function searchPatients(sql: Sql, parameters: PatientSearchParameters, now: Date): PatientSearchRow[] {
  const { q, identifier, identifierPrefix, customAttribute, patientAttributes, addressFieldName, addressFieldValue } =
    parameters
  const words = wordsOf(q).flatMap(word => condition(word, 'names', 'identifiers'))
  // People put a blank between the prefix and the number.
  const identifiers = identifier
    ? [...wordsOf(identifier), identifierPrefix].flatMap(part => condition(part, 'identifiers'))
    : []
  const attributes = condition(customAttribute, 'attributes')
  const address = condition(addressFieldValue, 'address')

  const types = getAttributeTypes(sql)
  const searchedTypes = types
    .filter(({ attributeName }) => patientAttributes?.includes(attributeName))
    .map(({ uuid }) => uuid)
  const column = addressColumn(addressFieldName)
  const meetsAll = (patient: ListedPatient) =>
    oneIdentifierMeets(patient, words, identifiers) &&
    attributes.every(({ typed }) =>
      patient.attributes.some(({ typeUuid, value }) => searchedTypes.includes(typeUuid) && typed.isIn(value)),
    ) &&
    address.every(({ typed }) => column && typed.isIn(patient.address[column]))

  const skipped = Number(parameters.startIndex ?? 0)
  const found: ListedPatient[] = []
  walkCandidates(sql, [...words, ...identifiers, ...attributes, ...address], seenSince(parameters, now), patient => {
    if (meetsAll(patient)) found.push(patient)
    return found.length < skipped + PAGE
  })
  const shown = [addressFieldName, ...(parameters.addressSearchResultsConfig ?? [])].flatMap(
    name => addressColumn(name) ?? [],
  )
  return found.slice(skipped).map(patient => searchRow(patient, types, shown, now))
}

function seenSince({ duration }: PatientSearchParameters, now: Date): number | undefined {
  if (duration === undefined || duration === null || duration === '') return undefined
  return DateUtil.subtractDays(now, Number(duration)).getTime()
}

/** What was typed of identifiers, and the words that are in no name, must all be in one and the same identifier. */
function oneIdentifierMeets(
  patient: ListedPatient,
  words: readonly Condition[],
  identifiers: readonly Condition[],
): boolean {
  const names = [patient.givenName, patient.middleName, patient.familyName]
  const left = [...words.filter(({ typed }) => !names.some(name => typed.isIn(name))), ...identifiers]
  return !left.length || patient.identifiers.some(identifier => left.every(({ typed }) => typed.isIn(identifier)))
}
