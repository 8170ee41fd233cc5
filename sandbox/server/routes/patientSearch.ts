/*
 * Finds patients by text and gives short descriptions of them. The search answers in pages of flat
 * lines, the context route describes one patient with just the attributes and identifiers asked
 * for, and the last route lists a person's relationships.
 */
import type { PatientRecord } from '../../../app/common/records/patient'
import { day, momentOf } from '../hospital/dates'
import type { Hospital } from '../hospital/hospital'
import { listed, type Routes } from '../http/answers'
import { core, V1 } from '../http/paths'

const pageSize = 50

type Fields = Readonly<Record<string, string | null>>

/**
 * Counts years of 365.25 days and rounds down, so the age can change a day beside the birthday:
 * 3652 days give 9.99 and thus 9, 3653 give 10.
 */
const ageOf = (birthdate: unknown) => Math.floor((Date.now() - Number(momentOf(birthdate))) / (365.25 * day))

/** A patient as a line of the search. */
function lineOf({ uuid, identifiers = [], person }: PatientRecord) {
  const { givenName, middleName, familyName } = (person.preferredName ?? {}) as Fields
  const { cityVillage } = (person.preferredAddress ?? {}) as Fields
  // The first identifier is the main one, so the order of the list matters; the others go into
  // extraIdentifiers.
  const [primary, ...extra] = identifiers
  // The type may be an object with a display name or the bare value, which is then used as it is.
  const typeNameOf = ({ identifierType }: (typeof identifiers)[number]) =>
    typeof identifierType === 'object' ? identifierType.display : identifierType
  // Keyed by the type's display name, so of two attributes with the same type the later one wins.
  // It is sent as JSON text, like the extra identifiers.
  const attributes = Object.fromEntries(
    (person.attributes ?? []).map(({ attributeType, value }) => [attributeType.display, value]),
  )
  return {
    uuid,
    identifier: primary?.identifier,
    extraIdentifiers: JSON.stringify(Object.fromEntries(extra.map(entry => [typeNameOf(entry), entry.identifier]))),
    givenName,
    middleName,
    familyName,
    gender: person.gender,
    birthDate: person.birthdate,
    age: person.birthdate ? ageOf(person.birthdate) : null,
    dateCreated: (person.auditInfo as Fields | undefined)?.dateCreated,
    addressFieldValue: { cityVillage, city_village: cityVillage },
    customAttribute: JSON.stringify(attributes),
  }
}

export const patientSearchRoutes = ({ patients, relationships }: Hospital): Routes => ({
  [`GET ${core}/search/patient`]: request => {
    const { q = '', identifier = '', startIndex = '0' } = request.req.query()
    // Repeated spaces leave empty words, which are dropped. Each word must occur somewhere in the
    // patient's text, in any order; an empty query sets no condition.
    const words = q.toLowerCase().split(' ').filter(Boolean)
    // The search is asked for everything up to the end of the page, and the part before it is cut
    // off below. With startIndex 50 the limit is 100, and the first 50 are skipped.
    const found = patients.search(
      text => words.every(word => text.includes(word)) && text.includes(identifier.toLowerCase()),
      Number(startIndex) + pageSize,
    )
    return { pageOfResults: found.slice(Number(startIndex)).map(lineOf) }
  },
  [`GET ${core}/patientcontext`]: request => {
    const patient = patients.find(request.req.query('patientUuid') ?? '')
    if (!patient) return undefined
    const { givenName, middleName, familyName } = (patient.person.preferredName ?? {}) as Fields
    // Attributes are sent only if named in the request, so without personAttributes there are
    // none.
    const wanted = request.req.queries('personAttributes') ?? []
    const attributes = (patient.person.attributes ?? []).filter(({ attributeType }) =>
      wanted.includes(String(attributeType.display)),
    )
    const types = request.req.queries('patientIdentifiers') ?? []
    // An identifier whose type is not an object gets an empty name here, which no ordinary request
    // lists, so it is left out.
    const extra = (patient.identifiers ?? []).flatMap(({ identifierType, identifier }) => {
      const name = typeof identifierType === 'object' ? String(identifierType.display) : ''
      return types.includes(name) ? [[name, identifier] as const] : []
    })
    return {
      uuid: patient.uuid,
      givenName,
      middleName,
      familyName,
      gender: patient.person.gender,
      birthdate: patient.person.birthdate,
      identifier: patient.identifiers?.[0]?.identifier,
      additionalPatientIdentifiers: Object.fromEntries(extra),
      personAttributes: Object.fromEntries(
        attributes.map(({ attributeType, value }) => [
          attributeType.display,
          { description: attributeType.display, value },
        ]),
      ),
    }
  },
  [`GET ${V1}/relationship`]: request => listed(request, relationships.of(request.req.query('person') ?? '')),
})
