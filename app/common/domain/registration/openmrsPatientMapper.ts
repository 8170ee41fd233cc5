/*
 * Fills a blank form from `Patient.create` with a stored profile, so the form keeps its methods
 * and stays observable. The fields of the person, the death, the attributes and the numbers are
 * laid over it in that order, and a later group replaces what an earlier one set under the same
 * name. Attributes are read by the format of their configured type.
 */
import { observable } from 'mobx'
import type { NamedRecord } from '../../records/common'
import type { PatientProfile, PersonRecord } from '../../records/patient'
import type { Constants } from '../../util/constants/constants'
import { calendarDay } from '../../util/dates/calendarDay'
import type { Clock } from '../../util/dates/clock'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { Age } from '../patient/age'
import { JPEG } from '../patient/photo'
import { attributeFormats } from './attributeFormatter'
import type { Identifiers } from './identifiers'
import type { Patient, PatientForm } from './patient'
import type { PatientConfig } from './patientConfig'
import type { Relationship } from './relationships'

interface Services {
  readonly age: Pick<Age, 'fromBirthDate'>
  readonly clock: Clock
  readonly constants: Pick<Constants, 'patientImageUrlByPatientUuid'>
  readonly identifiers: Identifiers
  readonly patient: Patient
  readonly patientConfiguration: Pick<PatientConfig, 'get'>
}

/** The server names the cause by its concept, a save on the device by the concept's uuid alone. */
function deathOf({ dead, deathDate, causeOfDeath }: PersonRecord) {
  // An empty string is no cause: it passes through here and becomes null below.
  const cause = typeof causeOfDeath === 'string' && causeOfDeath ? { uuid: causeOfDeath } : causeOfDeath
  return { dead, isDead: dead, deathDate: calendarDay(deathDate) ?? null, causeOfDeath: cause || null }
}

function readAttribute(format: unknown, value: unknown): unknown {
  if (format === attributeFormats.date) return calendarDay(value) ?? null
  // Taking null apart would throw, so an empty concept leaves here as it came, together with the
  // values of all other formats.
  if (format !== attributeFormats.concept || !value) return value
  const { uuid, display } = value as NamedRecord
  return { conceptUuid: uuid, value: display }
}

/** Turns a stored patient into the model of the forms. */
export class OpenmrsPatientMapper {
  constructor(private readonly services: Services) {}

  map(profile: PatientProfile): PatientForm {
    const { age, identifiers, patient } = this.services
    const { uuid, person } = profile.patient
    const { givenName, middleName, familyName } = person.preferredName ?? {}
    // Null here makes the age null too, in place of the blank age from `create`.
    const birthdate = calendarDay(person.birthdate) ?? null
    const relationships = (profile.relationships ?? []) as readonly Relationship[]
    // The numbers must come after `create`, which has put blank identifiers under the same two
    // names. An attribute named `gender` would win over the person's own.
    return Object.assign(
      patient.create(),
      {
        uuid,
        givenName,
        middleName,
        familyName,
        birthdate,
        age: birthdate && age.fromBirthDate(birthdate),
        birthdateEstimated: person.birthdateEstimated,
        birthtime: DateUtil.parse(person.birthtime as DateValue),
        gender: person.gender,
        address: observable({ ...person.preferredAddress }, undefined, { deep: false }),
        image: this.imageOf(profile),
        registrationDate: DateUtil.parse((person.auditInfo as { dateCreated?: string } | undefined)?.dateCreated),
        relationships,
        hasRelationships: relationships.some(({ voided }) => !voided),
      },
      deathOf(person),
      this.attributesOf(person),
      identifiers.mapIdentifiers(profile.patient.identifiers ?? []),
    )
  }

  /**
   * The device has a photo until the server's record of the patient has come back. No cache may answer for the server.
   */
  private imageOf({ image, patient }: PatientProfile): string {
    const { clock, constants } = this.services
    // The stored photo is bare Base64, and `getImageData` takes this prefix off again.
    if (image) return JPEG + image
    return `${constants.patientImageUrlByPatientUuid}${encodeURIComponent(patient.uuid)}&q=${clock.now().toISOString()}`
  }

  private attributesOf({ attributes = [] }: PersonRecord): Record<string, unknown> {
    // Voided attributes and those of an unconfigured type yield no entry. If two entries have the
    // same type name, the later one stays.
    const entries = attributes.flatMap(({ attributeType, value, voided }) => {
      const type = this.services.patientConfiguration.get(attributeType.uuid)
      return type && !voided ? [[type.name, readAttribute(type.format, value)]] : []
    })
    return Object.fromEntries(entries)
  }
}
