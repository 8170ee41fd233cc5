import type { NamedRecord } from '../../../app/common/records/common'
import { conceptNamed } from './dictionary'
import { uuidOf } from './seed'

/** Small lists that the hospital keeps about patients, visits and orders. */

export const visitTypes = ['OPD', 'IPD', 'Field', 'Emergency'].map(name => ({ uuid: uuidOf('visit type', name), name, display: name }))
export const encounterTypes = ['Consultation', 'REG', 'Patient Document', 'ADMISSION', 'DISCHARGE', 'INVESTIGATION', 'LAB_RESULT', 'VALIDATION NOTES'].map(
  name => ({
    uuid: uuidOf('encounter type', name),
    name,
    display: name,
  }),
)
export const defaultEncounterType = 'Consultation'

export const orderTypes = ['Drug Order', 'Lab Order', 'Radiology Order', 'Ultrasound Order'].map(display => ({
  uuid: uuidOf('order type', display),
  display,
  name: display,
  conceptClasses: display === 'Drug Order' ? [{ uuid: uuidOf('concept class', 'Drug'), display: 'Drug', name: 'Drug' }] : [],
}))

export interface IdentifierType extends NamedRecord {
  readonly name: string
  readonly primary: boolean
  readonly required: boolean
  readonly identifierSources: readonly { readonly uuid: string; readonly name: string; readonly prefix: string }[]
}

const source = (name: string, prefix: string) => ({ uuid: uuidOf('identifier source', name), name, prefix })
const identifierType = (name: string, description: string, identifierSources: IdentifierType['identifierSources'], primary = false): IdentifierType => ({
  uuid: uuidOf('identifier type', name),
  name,
  display: name,
  description,
  primary,
  required: primary,
  retired: false,
  format: null,
  identifierSources,
})

export const identifierTypes: readonly IdentifierType[] = [
  identifierType('Patient Identifier', 'Number on the patient card', [source('District Hospital', 'SDH'), source('Village Clinic', 'KVC')], true),
  identifierType('Health Scheme Number', 'Number on the health scheme card', []),
  identifierType('Ration Card', 'Number of the family ration card', []),
]

export const attributeTypes = (
  [
    ['phoneNumber', 'Phone', 'java.lang.String'],
    ['occupation', 'Occupation', 'org.openmrs.Concept'],
    ['education', 'School', 'org.openmrs.Concept'],
    ['householdSize', 'People in the household', 'java.lang.Integer'],
    ['belowPovertyLine', 'Below the poverty line', 'java.lang.Boolean'],
    ['schemeValidUntil', 'Health scheme valid until', 'org.openmrs.util.AttributableDate'],
    ['givenNameLocal', 'Name in Devanagari', 'java.lang.String'],
    ['middleNameLocal', 'Middle name in Devanagari', 'java.lang.String'],
    ['familyNameLocal', 'Family name in Devanagari', 'java.lang.String'],
  ] as const
).map(([name, description, format], at) => ({
  uuid: uuidOf('attribute type', name),
  name,
  display: name,
  description,
  format,
  sortWeight: at + 1,
  retired: false,
  concept: format === 'org.openmrs.Concept' ? conceptNamed(description) : null,
}))

export const relationshipTypes = (
  [
    ['Parent', 'Child'],
    ['Sibling', 'Sibling'],
    ['Spouse', 'Spouse'],
    ['Guardian', 'Ward'],
    ['Doctor', 'Patient'],
  ] as const
).map(([aIsToB, bIsToA]) => ({ uuid: uuidOf('relationship type', aIsToB), aIsToB, bIsToA, display: `${aIsToB}/${bIsToA}` }))
