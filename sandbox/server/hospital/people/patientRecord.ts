/*
 * Builds the full patient record of an invented villager, and supplies the builders for
 * identifiers, attributes and display names that saved patients go through too. Nothing is stored:
 * a record is made afresh from the villager on each call, with uuids and dice seeded by the
 * person's number, so it needs no memory of earlier calls. People of the test cast keep their
 * known phone number and second identifier where they have one.
 */
import type { PatientIdentifier, PatientRecord, PersonAttribute } from '../../../../app/common/records/patient'
import { people } from '../../../../app/common/records/testRecords'
import { serverDate } from '../dates'
import { conceptNamed } from '../dictionary'
import { addressOf } from '../places'
import { attributeTypeNamed, identifierTypes } from '../registry'
import { Dice, uuidOf } from '../seed'
import type { Villager } from './population'

/** A date without a time, as the server writes it. */
export const dateOnly = (text: string): string => `${text.slice(0, 10)}T00:00:00.000+0530`

/**
 * Whether an identifier is preferred follows from its type alone, not from what a client sent.
 */
export function identifierRecord(uuid: string, typeUuid: string, identifier: string): PatientIdentifier {
  const type = identifierTypes.find(known => known.uuid === typeUuid)
  const identifierType = { uuid: typeUuid, display: type?.name }
  return {
    uuid,
    display: `${type?.name} = ${identifier}`,
    identifier,
    identifierType,
    preferred: Boolean(type?.primary),
    voided: false,
  }
}

/**
 * Values of the date format are cut to their day: "2020-05-06T10:00" becomes
 * "2020-05-06T00:00:00.000+0530". Other values pass unchanged. The name must be one in the
 * registry, or this throws.
 */
export function attributeRecord(uuid: string, name: string, value: unknown): PersonAttribute {
  const type = attributeTypeNamed(name)
  if (!type) throw new Error(`There is no person attribute ${name}`)
  const isDay = type.format === 'org.openmrs.util.AttributableDate'
  const attributeType = { uuid: type.uuid, display: name }
  return { uuid, value: isDay ? dateOnly(String(value)) : value, attributeType, voided: false }
}

function attributesOf(person: Villager): PersonAttribute[] {
  // One dice serves all the attributes, so the order of the draws matters: a new draw in the
  // middle would change the later answers of everybody.
  const dice = new Dice('attributes', person.number)
  const answerOf = (question: string) => {
    const { uuid, display } = dice.pick(conceptNamed(question).answers as { uuid: string; display: string }[])
    return { uuid, display }
  }
  // The first attribute of a cast member is taken to be the phone number, whatever its type says.
  const known = Object.values(people)[person.number]?.person.attributes?.[0]?.value
  // A known number skips both phone draws. An invented one is "98" and eight digits, ten in all.
  const values: [string, unknown][] = [
    ['phoneNumber', known ?? (dice.chance(0.6) ? `98${dice.number(10_000_000, 99_999_999)}` : undefined)],
    ['education', dice.chance(0.5) ? answerOf('School') : undefined],
    ['occupation', dice.chance(0.5) ? answerOf('Occupation') : undefined],
    ['householdSize', dice.chance(0.4) ? String(dice.number(1, 11)) : undefined],
    ['belowPovertyLine', dice.chance(0.3) ? String(dice.chance(0.5)) : undefined],
  ]
  // Only undefined means unanswered. The text "false" for belowPovertyLine is an answer and stays.
  return values
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => attributeRecord(uuidOf(`attribute ${name}`, person.number), name, value))
}

function identifiersOf(person: Villager): PatientIdentifier[] {
  // This relies on the order of the registry: the first type is the patient's own number, the
  // second the national one.
  const [patientId, nationalId] = identifierTypes
  // A dice with its own name keeps these draws apart from those of the attributes, so that
  // changing one leaves the other alone.
  const dice = new Dice('identifiers', person.number)
  const known = Object.values(people)[person.number]?.identifiers?.[1]?.identifier
  // About a third of the people outside the cast get a second identifier, such as "42-1234".
  const extra = known ?? (dice.chance(0.35) ? `${dice.number(10, 79)}-${dice.number(1000, 9999)}` : undefined)
  return [
    identifierRecord(uuidOf('identifier', person.number), patientId?.uuid ?? '', person.identifier),
    ...(extra ? [identifierRecord(uuidOf('extra identifier', person.number), nationalId?.uuid ?? '', extra)] : []),
  ]
}

/**
 * Empty parts drop out, so a missing middle name leaves no double space: "Asha", "" and "Rai" give
 * "Asha Rai".
 */
export const displayName = (...parts: unknown[]): string => parts.filter(Boolean).join(' ')

/** The whole record of an invented patient, as the server hands it out. */
export function patientRecord(person: Villager): PatientRecord {
  const { uuid, number, givenName, middleName, familyName } = person
  const display = displayName(givenName, middleName, familyName)
  // This one object stands both as the preferred name and in the list of names, so a change to
  // either would show in both; the address below is shared likewise.
  const name = {
    uuid: uuidOf('person name', number),
    display,
    givenName,
    middleName: middleName || null,
    familyName: familyName || null,
    voided: false,
  }
  // The fields of the village are spread after display and preferred and would replace them if
  // they had the same names; voided comes last and holds in any case.
  const address = {
    uuid: uuidOf('person address', number),
    display: person.village.name,
    preferred: true,
    ...addressOf(person.village),
    voided: false,
  }
  const auditInfo = { dateCreated: serverDate(person.registered) }
  // Every third person, with number 1, 4, 7 and so on, has an estimated birthdate.
  return {
    uuid,
    display: `${person.identifier} - ${display}`,
    identifiers: identifiersOf(person),
    person: {
      uuid,
      display,
      gender: person.gender,
      birthdate: dateOnly(person.birthdate),
      birthdateEstimated: number % 3 === 1,
      birthtime: null,
      dead: false,
      deathDate: null,
      causeOfDeath: null,
      preferredName: name,
      preferredAddress: address,
      names: [name],
      addresses: [address],
      attributes: attributesOf(person),
      voided: false,
      auditInfo,
    },
    voided: false,
    auditInfo,
  }
}
