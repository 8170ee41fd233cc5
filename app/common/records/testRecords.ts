/*
 * Builds patient, encounter, visit, observation and concept records from defaults and whatever the
 * caller overrides, with a new uuid where none is given. Patients are assembled from a flat set of
 * traits; the other records spread partial changes over their defaults. A counter in the module
 * supplies missing primary identifiers, so these depend on how many patients were built before.
 * The fixed cast at the end is built once, as the module loads, so everything that it needs has to
 * be declared above it. Encounters and visits belong to a member of that cast unless told
 * otherwise.
 */
import { generateUuid } from '../util/uuid'
import type { EncounterTransaction, ObservationRecord, VisitRecord } from './encounter'
import type { ConceptRecord } from './metadata'
import type { PatientIdentifier, PatientRecord, PersonAttribute } from './patient'

/** Valid records for tests and for the sandbox. Everybody in them is invented. */

export const identifierTypes = {
  patientId: {
    uuid: '2ef13961-98a8-4572-bdee-eabdbe64c6c6',
    name: 'Patient Identifier',
    display: 'Patient Identifier',
    primary: true,
  },
  nationalId: {
    uuid: '2907fc95-e03b-4b84-8468-e7fc7061e3dd',
    name: 'National ID',
    display: 'National ID',
    primary: false,
  },
} as const

/**
 * The keys are what `anAttribute` accepts. It copies the uuid and hands out `name` as `display`;
 * `format` isn't passed on to the attribute.
 */
export const attributeTypes = {
  phone: { uuid: 'a6db92ac-7571-4b37-b590-20fb25e7ad2a', name: 'phoneNumber', format: 'java.lang.String' },
  fatherName: { uuid: '334e0295-66ef-444f-98bb-3fb6aeed1994', name: 'fatherName', format: 'java.lang.String' },
  education: { uuid: 'cac6ef0c-e1a6-4b73-95e0-e5234b987c46', name: 'education', format: 'org.openmrs.Concept' },
} as const

interface PatientTraits {
  readonly uuid?: string
  readonly givenName?: string
  readonly middleName?: string
  readonly familyName?: string
  readonly gender?: string
  /**
   * Null gives a patient without a birthdate. Left out, the default date stands.
   */
  readonly birthdate?: string | null
  /** Text of the primary identifier. */
  readonly identifier?: string
  readonly nationalId?: string
  readonly village?: string
  readonly phone?: string
  /**
   * These follow the attribute made from `phone` and aren't merged with it, so a phone number
   * given in both places appears twice.
   */
  readonly attributes?: readonly PersonAttribute[]
  readonly dateCreated?: string
  readonly voided?: boolean
}

/**
 * Raised before it is read, so the first patient without an identifier gets ZAN300001. The cast
 * names its own identifiers, all with lower numbers, and leaves the counter alone.
 */
let lastNumber = 300000

/** A patient as it is stored: the full record of the server, its identifiers prepared for the search on the device. */
export function aPatient(traits: PatientTraits = {}): PatientRecord {
  // The patient and the person inside it share this one uuid.
  const uuid = traits.uuid ?? generateUuid()
  const { givenName = 'Asha', middleName, familyName = 'Karki' } = traits
  // The middle name is left out of `display`: Meera Devi Kunwar is shown as "Meera Kunwar".
  const name = {
    uuid: generateUuid(),
    givenName,
    middleName,
    familyName,
    display: `${givenName} ${familyName}`,
    preferred: false,
  }
  const address = {
    uuid: generateUuid(),
    cityVillage: traits.village ?? 'Rampur',
    stateProvince: 'Lower District',
    country: 'Zanvaria',
  }
  return {
    uuid,
    voided: traits.voided ?? false,
    identifiers: identifiersOf(traits),
    person: {
      uuid,
      gender: traits.gender ?? 'F',
      birthdate: traits.birthdate === undefined ? '1992-04-17T00:00:00.000+0000' : traits.birthdate,
      names: [name],
      addresses: [address],
      attributes: [...(traits.phone ? [anAttribute('phone', traits.phone)] : []), ...(traits.attributes ?? [])],
      auditInfo: { dateCreated: traits.dateCreated ?? '2026-12-01T09:00:00.000+0000' },
    },
  }
}

/**
 * The default is evaluated only when no identifier is given, so a patient who has one uses up no
 * number.
 */
function identifiersOf({ identifier = `ZAN${++lastNumber}`, nationalId }: PatientTraits): PatientIdentifier[] {
  // Each identifier of a patient carries the same search fields, whichever of them is looked at.
  // For Meena they are the primary identifier ZAN200900 and, under "National ID", 44-1207. Without
  // a national identifier the extra ones are null, not an empty object.
  const search = {
    primaryIdentifier: identifier,
    extraIdentifiers: nationalId ? { [identifierTypes.nationalId.name]: nationalId } : null,
  }
  const primary = {
    uuid: generateUuid(),
    identifierType: identifierTypes.patientId,
    identifier,
    preferred: true,
    voided: false,
    ...search,
  }
  if (!nationalId) return [primary]
  return [
    primary,
    {
      uuid: generateUuid(),
      identifierType: identifierTypes.nationalId,
      identifier: nationalId,
      preferred: false,
      voided: false,
      ...search,
    },
  ]
}

export const anAttribute = (type: keyof typeof attributeTypes, value: unknown): PersonAttribute => ({
  uuid: generateUuid(),
  attributeType: { uuid: attributeTypes[type].uuid, display: attributeTypes[type].name },
  value,
  voided: false,
})

export function anObservation(
  concept: string,
  value: unknown,
  changes: Partial<ObservationRecord> = {},
): ObservationRecord {
  // Any value that isn't a number is labelled Text, a boolean or an object included; another type
  // has to come through `changes`. These are spread last and not merged in depth, so a `concept`
  // given there replaces the whole default one.
  return {
    uuid: generateUuid(),
    concept: { uuid: generateUuid(), name: concept, dataType: typeof value === 'number' ? 'Numeric' : 'Text' },
    value,
    voided: false,
    groupMembers: [],
    ...changes,
  }
}

/** An encounter as a consultation saves it. Its observations are given the encounter's identifier. */
export function anEncounter(changes: Partial<EncounterTransaction> = {}): EncounterTransaction {
  // Settled first because the observations need it too. They come after `changes` in the record,
  // so the copies that carry this uuid win over those passed in, which stay as they were. Group
  // members aren't given it.
  const encounterUuid = changes.encounterUuid ?? generateUuid()
  return {
    encounterUuid,
    patientUuid: people.meena.uuid,
    visitUuid: null,
    encounterDateTime: '2026-12-25T09:40:00.000Z',
    encounterType: 'Consultation',
    encounterTypeUuid: null,
    providers: [{ uuid: '944a866c-2143-4ee5-9560-34f64b4a4510', name: 'Nurse Tamang' }],
    zanvikDiagnoses: [],
    drugOrders: [],
    orders: [],
    ...changes,
    observations: (changes.observations ?? []).map(observation => ({ ...observation, encounterUuid })),
  }
}

/**
 * An open visit unless `changes` sets a stop.
 */
export const aVisit = (changes: Partial<VisitRecord> = {}): VisitRecord => ({
  uuid: generateUuid(),
  patient: { uuid: people.meena.uuid },
  visitType: { uuid: '2b8e3282-3023-4098-b3c6-75332d281544', display: 'OPD' },
  startDatetime: '2026-12-25T09:00:00.000+0000',
  stopDatetime: null,
  encounters: [],
  ...changes,
})

/**
 * The name fills both `name` and `display`; changing one of them through `changes` leaves the
 * other as it was.
 */
export function aConcept(name: string, changes: Partial<ConceptRecord> = {}): ConceptRecord {
  const uuid = changes.uuid ?? generateUuid()
  return {
    uuid,
    name: { name, display: name },
    display: name,
    datatype: { name: 'N/A' },
    conceptClass: { name: 'Misc' },
    setMembers: [],
    ...changes,
  }
}

/** The cast: people whom tests and sandbox know by name. */
export const people = {
  meena: aPatient({
    uuid: '6c2f3bd1-5b1a-4e06-9e0f-0d8a5f3c1a01',
    givenName: 'Meena',
    familyName: 'Kumari',
    identifier: 'ZAN200900',
    nationalId: '44-1207',
    phone: '+91 98765 43210',
    dateCreated: '2026-11-02T08:15:00.000+0000',
  }),
  meera: aPatient({
    uuid: '6c2f3bd1-5b1a-4e06-9e0f-0d8a5f3c1a02',
    givenName: 'Meera',
    middleName: 'Devi',
    familyName: 'Kunwar',
    birthdate: '2019-07-03T00:00:00.000+0000',
    identifier: 'ZAN201344',
    village: 'Bhadaure',
    dateCreated: '2026-12-12T10:30:00.000+0000',
  }),
  samir: aPatient({
    uuid: '6c2f3bd1-5b1a-4e06-9e0f-0d8a5f3c1a03',
    givenName: 'Samir',
    familyName: "O'Kuikel",
    gender: 'M',
    birthdate: '1965-01-30T00:00:00.000+0000',
    identifier: 'ZAN198071',
    phone: '(0571) 220 114',
    dateCreated: '2025-03-20T06:45:00.000+0000',
  }),
} as const
