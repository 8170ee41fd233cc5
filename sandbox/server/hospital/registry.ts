/*
 * Builds, once at load, the fixed lists of types that the rest of the server looks up by name,
 * uuid or position. Identifiers come from `uuidOf` with a kind and a name, so they can be worked
 * out again anywhere from the same two strings, and renaming an entry changes its uuid. Patient
 * identifier types and three of the attribute types take theirs from the shared test records
 * instead.
 */
import type { NamedRecord } from '../../../app/common/records/common'
import * as cast from '../../../app/common/records/testRecords'
import { conceptNamed } from './dictionary'
import { uuidOf } from './seed'

/** Small lists that the hospital keeps about patients, visits and orders. */

export const visitTypes = ['OPD', 'IPD', 'Field', 'Emergency'].map(name => ({
  uuid: uuidOf('visit type', name),
  name,
  display: name,
}))
/**
 * Order matters here: `pastEncounter` takes the first entry as the type of its consultations, so
 * new types belong at the end.
 */
export const encounterTypes = [
  'Consultation',
  'REG',
  'Patient Document',
  'ADMISSION',
  'DISCHARGE',
  'INVESTIGATION',
  'LAB_RESULT',
  'VALIDATION NOTES',
  'RADIOLOGY',
].map(name => ({
  uuid: uuidOf('encounter type', name),
  name,
  display: name,
}))
export const defaultEncounterType = 'Consultation'

/**
 * Only drug orders carry a concept class; the others get an empty list, not a missing field.
 */
export const orderTypes = ['Drug Order', 'Lab Order', 'Radiology Order', 'Ultrasound Order'].map(display => ({
  uuid: uuidOf('order type', display),
  display,
  name: display,
  conceptClasses:
    display === 'Drug Order' ? [{ uuid: uuidOf('concept class', 'Drug'), display: 'Drug', name: 'Drug' }] : [],
}))

interface IdentifierType extends NamedRecord {
  readonly name: string
  readonly primary: boolean
  readonly required: boolean
  readonly identifierSources: readonly { readonly uuid: string; readonly name: string; readonly prefix: string }[]
}

/**
 * The prefix is no part of the uuid: changing it keeps the source's identity, while two sources of
 * one name would share a uuid.
 */
const source = (name: string, prefix: string) => ({ uuid: uuidOf('identifier source', name), name, prefix })

/**
 * Fields written after the spread win over those of the shared record, which still supplies
 * `primary`.
 */
export const identifierTypes: readonly IdentifierType[] = [
  {
    ...cast.identifierTypes.patientId,
    description: 'Number on the patient card',
    required: true,
    retired: false,
    identifierSources: [source('District Hospital', 'ZAN'), source('Village Clinic', 'VIL')],
  },
  {
    ...cast.identifierTypes.nationalId,
    description: 'Number on the identity card',
    required: false,
    retired: false,
    identifierSources: [],
  },
]

/**
 * For a coded attribute the description is also the name of the concept to look up, so rewording
 * 'Occupation' would change which concept is found. Other formats get null.
 */
const attributeType = (name: string, description: string, format: string, uuid = uuidOf('attribute type', name)) => ({
  uuid,
  name,
  display: name,
  description,
  format,
  retired: false,
  concept: format === 'org.openmrs.Concept' ? conceptNamed(description) : null,
})
const { phone, fatherName, education } = cast.attributeTypes

/**
 * The place in the list sets `sortWeight`, counted from 1: phone gets 1 and rationCard 13.
 * Inserting an entry shifts all after it.
 */
export const attributeTypes = [
  attributeType(phone.name, 'Phone', phone.format, phone.uuid),
  attributeType(fatherName.name, "Father's or husband's name", fatherName.format, fatherName.uuid),
  attributeType(education.name, 'School', education.format, education.uuid),
  attributeType('occupation', 'Occupation', 'org.openmrs.Concept'),
  attributeType('householdSize', 'People in the household', 'java.lang.Integer'),
  attributeType('belowPovertyLine', 'Below the poverty line', 'java.lang.Boolean'),
  attributeType('schemeValidUntil', 'Health scheme valid until', 'org.openmrs.util.AttributableDate'),
  attributeType('givenNameLocal', 'Local name', 'java.lang.String'),
  attributeType('middleNameLocal', 'Local middle name', 'java.lang.String'),
  attributeType('familyNameLocal', 'Local last name', 'java.lang.String'),
  attributeType('caste', 'Caste', 'java.lang.String'),
  attributeType('distanceFromCenter', 'Distance from the hospital, km', 'java.lang.Float'),
  attributeType('rationCard', 'Ration card number', 'java.lang.String'),
].map((type, at) => ({ ...type, sortWeight: at + 1 }))

/**
 * The name must match exactly, capitals included; an unknown one gives undefined.
 */
export const attributeTypeNamed = (name: string) => attributeTypes.find(type => type.name === name)

/**
 * The uuid rests on the first side alone, so a second pair starting with 'Parent' would collide
 * with Parent/Child.
 */
export const relationshipTypes = (
  [
    ['Parent', 'Child'],
    ['Sibling', 'Sibling'],
    ['Spouse', 'Spouse'],
    ['Guardian', 'Ward'],
    ['Doctor', 'Patient'],
  ] as const
).map(([aIsToB, bIsToA]) => ({
  uuid: uuidOf('relationship type', aIsToB),
  aIsToB,
  bIsToA,
  display: `${aIsToB}/${bIsToA}`,
}))
