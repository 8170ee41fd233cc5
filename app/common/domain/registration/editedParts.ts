/**
 * A patient is posted whole. What was not changed on the device must go out as the server has it by then, or it would
 * undo what others have changed there.
 */
import type { NamedRecord } from '../../records/common'
import type { PatientRecord, PersonAddress, PersonAttribute } from '../../records/patient'
import { calendarDayText } from '../../util/dates/calendarDay'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { withoutBlanks } from '../../util/text/text'
import { attributeFormats, isDateFormat } from './attributeFormatter'
import { ADDRESS_FIELDS, SERVER_DATE_TIME } from './createPatientRequestMapper'
import { identifierOfType, typeUuid } from './identifier'

interface TypeOfAttribute {
  readonly uuid: string
  readonly format?: string | null
}

const NAME = ['givenName', 'middleName', 'familyName'] as const
const ADDRESS = 'address'

const day = (value: unknown) => calendarDayText(value) ?? null

/** How a person's fields are sent, whether the record was written by the server or by a form. */
const personFields: Readonly<Record<string, (value: unknown) => unknown>> = {
  gender: value => value,
  birthdate: day,
  birthdateEstimated: Boolean,
  birthtime: value => DateUtil.getDateTimeInSpecifiedFormat(value as DateValue, SERVER_DATE_TIME),
  dead: Boolean,
  deathDate: day,
  causeOfDeath: value => (value as NamedRecord | null | undefined)?.uuid ?? (value || ''),
}

/** Nothing for what no form can show: an empty text, or an answer without a concept. */
function asSent({ attributeType, hydratedObject, value }: PersonAttribute, types: readonly TypeOfAttribute[]) {
  if (value === null || value === undefined || value === '') return undefined
  const format = types.find(({ uuid }) => uuid === attributeType.uuid)?.format
  const { uuid, display } = value as Partial<NamedRecord>
  const concept = hydratedObject ?? uuid
  if (format === attributeFormats.concept) return concept && { value: display ?? value, hydratedObject: concept }
  return { value: isDateFormat(format) ? day(value) : String(uuid ?? value) }
}

const addressOf = (address: PersonAddress = {}) =>
  Object.fromEntries(ADDRESS_FIELDS.map(field => [field, address[field] || null]))

/** By name, or by the uuid of its type. An address is one thing. */
function partsOf({ person, identifiers = [] }: PatientRecord, types: readonly TypeOfAttribute[]) {
  const name = person.names?.[0]
  const attributes = person.attributes?.filter(({ voided }) => !voided)
  return new Map<string, unknown>([
    ...NAME.map(part => [part, withoutBlanks(name?.[part]) || null] as const),
    ...Object.entries(personFields).map(([field, read]) => [field, read(person[field])] as const),
    [ADDRESS, addressOf(person.addresses?.[0])],
    ...(attributes ?? []).map(each => [each.attributeType.uuid, asSent(each, types)] as const),
    ...identifiers.map(({ identifierType }) => {
      const { identifier, voided } = identifierOfType(identifiers, identifierType) ?? {}
      return [typeUuid(identifierType) ?? '', (!voided && identifier) || undefined] as const
    }),
  ])
}

/** The text of an answer may be its short name or its full one. */
const meaningOf = (part: unknown) =>
  JSON.stringify((part as { readonly hydratedObject?: unknown } | undefined)?.hydratedObject ?? part)

export function editedParts(
  before: PatientRecord,
  after: PatientRecord,
  types: readonly TypeOfAttribute[],
): readonly string[] {
  const [old, current] = [partsOf(before, types), partsOf(after, types)]
  return [...new Set([...old.keys(), ...current.keys()])].filter(
    part => meaningOf(old.get(part)) !== meaningOf(current.get(part)),
  )
}

/** The name or address that the server has now may be another than the device knows. */
const present = ([current]: readonly { readonly uuid?: string }[] = []) => current && { uuid: current.uuid }

/** `own`, ready to be posted, with all but its `edited` parts as they are at the server. */
export function overServer(
  own: PatientRecord,
  edited: readonly string[],
  atServer: PatientRecord,
  types: readonly TypeOfAttribute[],
): PatientRecord {
  const { person, identifiers } = own
  const theirs = partsOf(atServer, types)
  const untouched = (parts: readonly string[]) =>
    Object.fromEntries(parts.filter(part => !edited.includes(part)).map(part => [part, theirs.get(part)]))
  const name = { ...person.names?.[0], ...present(atServer.person.names), ...untouched(NAME) }
  const address = {
    ...person.addresses?.[0],
    ...present(atServer.person.addresses),
    ...(untouched([ADDRESS])[ADDRESS] as PersonAddress | undefined),
  }
  return {
    ...own,
    voided: atServer.voided,
    person: {
      ...person,
      voided: atServer.person.voided,
      ...untouched(Object.keys(personFields)),
      names: [{ ...name, display: [name.givenName, name.familyName].filter(Boolean).join(' ') }],
      addresses: [address],
      attributes: person.attributes?.flatMap(attribute => {
        const { attributeType } = attribute
        if (edited.includes(attributeType.uuid)) return [attribute]
        // How a value is written, only its type tells. The server keeps what isn't named.
        if (!types.some(({ uuid }) => uuid === attributeType.uuid)) return []
        const given = theirs.get(attributeType.uuid) as object | undefined
        return given ? [{ attributeType, ...given }] : []
      }),
    },
    identifiers: identifiers?.flatMap(number => {
      if (edited.includes(typeUuid(number.identifierType) ?? '')) return [number]
      const given = identifierOfType(atServer.identifiers, number.identifierType)
      if (!given || given.voided) return []
      const { identifier, preferred, uuid } = given
      return [{ ...number, identifier, preferred, uuid, voided: false }]
    }),
  }
}
