/*
 * Turns a patient profile sent by a client into the whole record to keep, merged with the stored
 * one if there is one. Names are replaced, whereas addresses, attributes and identifiers are laid
 * over what is stored. Whatever breaks a rule throws, so the caller gets either a complete record
 * or none. Storing the result is left to the caller; only the number sources of the identifiers
 * may have moved on.
 */
import { randomUUID } from 'node:crypto'
import type {
  PatientProfile,
  PatientRecord,
  PersonAttribute,
  PersonRecord,
} from '../../../../app/common/records/patient'
import { InvalidSubmission, Refusal, withinLimit } from '../../http/answers'
import { clock, momentOf, serverDate } from '../dates'
import { conceptByUuid } from '../dictionary'
import { attributeTypes } from '../registry'
import type { Identifiers } from './identifiers'
import { attributeRecord, dateOnly, displayName } from './patientRecord'

type Part = Readonly<Record<string, unknown>>

/**
 * A value that gives no moment becomes null instead of an error, so optional times may be missing.
 */
const timeOf = (value: unknown): string | null => {
  const moment = momentOf(value)
  return moment ? serverDate(moment) : null
}
const dayOf = (value: unknown): string | null => {
  const time = timeOf(value)
  return time && dateOnly(time)
}

/** A day without a time is one of the server's own calendar; of a moment it keeps the day that it is here. */
function birthdateOf({ birthdate }: PersonRecord): string | null {
  // A plain day goes straight to its written form. Reading it as a moment first could shift it to
  // a neighbouring day in another time zone.
  const day = /^\d{4}-\d\d-\d\d$/.test(birthdate ?? '') ? dateOnly(birthdate ?? '') : dayOf(birthdate)
  // A birth today passes, since the day counts from its midnight. A missing birthdate passes too
  // and stays null.
  if (day && Number(momentOf(day)) > Number(clock.now()))
    throw new InvalidSubmission('Birthdate cannot be in the future', 'birthdate')
  return day
}

function nameOf(sent: PersonRecord, stored: PatientRecord | undefined): Part {
  // Only the first name sent is used, and the record ends up with exactly one.
  const { uuid, givenName, middleName = null, familyName = null } = (sent.names?.[0] ?? {}) as Part
  if (!givenName) throw new InvalidSubmission('Patient must have a given name', 'givenName')
  for (const [field, name] of Object.entries({ givenName, middleName, familyName })) withinLimit(name, field)
  // The stored uuid wins over the sent one, so a corrected name remains the same entry; a random
  // one is made only if neither exists.
  const known = stored?.person.names?.[0]?.uuid
  return {
    uuid: known ?? uuid ?? randomUUID(),
    display: displayName(givenName, middleName, familyName),
    givenName,
    middleName,
    familyName,
    voided: false,
  }
}

/** Nothing for somebody who never had one. */
function addressOf(sent: PersonRecord, stored: PatientRecord | undefined): Part | null {
  const address = (sent.addresses?.[0] ?? {}) as Part
  const known = stored?.person.addresses?.[0]
  // An address whose fields are all empty counts as none for a new patient, but somebody with a
  // stored address keeps it.
  if (!known && !Object.values(address).some(Boolean)) return null
  // Fields that were not sent keep their stored value, while a field sent as null replaces it. The
  // uuid is set after both, so that a client can't change it.
  return {
    ...known,
    ...address,
    uuid: known?.uuid ?? address.uuid ?? randomUUID(),
    display: address.cityVillage ?? null,
    preferred: true,
    voided: false,
  }
}

function attributeValue({ value, hydratedObject }: PersonAttribute): unknown {
  // For a coded answer hydratedObject holds the uuid of a concept, and that concept becomes the
  // value instead of the one sent.
  if (!hydratedObject) return value
  const concept = conceptByUuid(String(hydratedObject))
  if (!concept) throw new Refusal(400, `There is no concept ${hydratedObject}`)
  return { uuid: concept.uuid, display: concept.display }
}

function attributesOf(sent: PersonRecord, stored: PatientRecord | undefined): PersonAttribute[] {
  // Keyed by type: attributes that were not sent stay, a voided one is removed, and any other
  // replaces its predecessor under the same uuid.
  const kept = new Map((stored?.person.attributes ?? []).map(attribute => [attribute.attributeType.uuid, attribute]))
  for (const attribute of sent.attributes ?? []) {
    const type = attributeTypes.find(({ uuid }) => uuid === attribute.attributeType.uuid)
    if (!type) throw new Refusal(400, `There is no person attribute type ${attribute.attributeType.uuid}`)
    // The limit applies to the value as it was sent, and not to an attribute that is being
    // removed.
    if (!attribute.voided) withinLimit(attribute.value, type.name)
    if (attribute.voided) kept.delete(type.uuid)
    else
      kept.set(
        type.uuid,
        attributeRecord(
          kept.get(type.uuid)?.uuid ?? attribute.uuid ?? randomUUID(),
          type.name,
          attributeValue(attribute),
        ),
      )
  }
  return [...kept.values()]
}

/** The record that the server keeps of a patient profile that it was sent, over the one that it has. */
export function settleProfile(
  uuid: string,
  { patient }: PatientProfile,
  stored: PatientRecord | undefined,
  identifiers: Identifiers,
): PatientRecord {
  const sent = patient.person
  if (!sent.gender) throw new InvalidSubmission('Patient must have a gender', 'gender')
  const name = nameOf(sent, stored)
  const address = addressOf(sent, stored)
  // A stored patient keeps the first creation date through all later saves. A new one takes the
  // date that the client sent, which may lie before the upload, or else the present moment.
  const dateCreated = stored?.person.auditInfo ?? {
    dateCreated: timeOf((sent.auditInfo as Part | undefined)?.dateCreated) ?? serverDate(clock.now()),
  }
  // A cause that the dictionary doesn't know becomes null, unlike an unknown concept in an
  // attribute, which is refused.
  const causeOfDeath = sent.causeOfDeath ? conceptByUuid(String(sent.causeOfDeath)) : undefined
  // This may use up a number from a source, so it comes after the checks of gender and name: a
  // profile that fails there costs no number.
  const settled = identifiers.settle(uuid, patient.identifiers ?? [], stored)
  // The first settled identifier is a preferred one if there is any, and settle never returns an
  // empty list, so the display can begin with it.
  return {
    uuid,
    display: `${settled[0]?.identifier} - ${name.display}`,
    identifiers: settled,
    person: {
      uuid,
      display: name.display,
      gender: sent.gender,
      birthdate: birthdateOf(sent),
      birthdateEstimated: Boolean(sent.birthdateEstimated),
      birthtime: timeOf(sent.birthtime),
      dead: Boolean(sent.dead),
      deathDate: dayOf(sent.deathDate),
      causeOfDeath: causeOfDeath ? { uuid: causeOfDeath.uuid, display: causeOfDeath.display } : null,
      preferredName: name,
      preferredAddress: address,
      names: [name],
      addresses: address ? [address] : [],
      attributes: attributesOf(sent, stored),
      voided: false,
      auditInfo: dateCreated,
    },
    voided: Boolean(patient.voided),
    auditInfo: dateCreated,
  }
}
