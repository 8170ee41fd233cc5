// @vitest-environment node
import { expect, it } from 'vitest'
import type { PatientIdentifier, PersonAttribute } from '../../../records/patient'
import { aPatient } from '../../../records/testRecords'
import { type KnownTypes, preparePatient } from './preparePatient'

/**
 * Only `caste` has the coded format, and only `hospital` is primary. The uuid `new`, which rows
 * below use, is left out of both lists on purpose, so that it stands for a type the device doesn't
 * know.
 */
const types: KnownTypes = {
  attributes: [
    { attributeTypeId: 0, uuid: 'caste', attributeName: 'caste', format: 'org.openmrs.Concept' },
    { attributeTypeId: 1, uuid: 'home', attributeName: 'home', format: 'org.openmrs.Location' },
  ],
  identifiers: [{ uuid: 'hospital', primary: true }, { uuid: 'national' }],
}

const answer = { uuid: 'general', display: 'General' }

// The last entry of a row holds just the fields that change. It is laid over the attribute that
// went in, so an empty one demands that the attribute comes out as it was, with its value still an
// object.
it.each<[string, PersonAttribute, Partial<PersonAttribute>]>([
  [
    'a coded one as its text',
    { attributeType: { uuid: 'caste' }, value: answer },
    { value: 'General', hydratedObject: 'general' },
  ],
  ['a voided one as it is', { attributeType: { uuid: 'caste' }, value: answer, voided: true }, {}],
  ['one of a retired type as it is', { attributeType: { uuid: 'caste', retired: true }, value: answer }, {}],
  ['one of another format as it is', { attributeType: { uuid: 'home' }, value: answer }, {}],
  ['one of an unknown type as it is', { attributeType: { uuid: 'new' }, value: answer }, {}],
])('keeps of the attributes %s', (_, attribute, change) => {
  const patient = aPatient()
  const { person } = preparePatient({ ...patient, person: { ...patient.person, attributes: [attribute] } }, types)
  expect(person.attributes).toEqual([{ ...attribute, ...change }])
})

const hospital = { identifier: 'ZAN1', identifierType: { uuid: 'hospital', display: 'Hospital' } }
const national = { identifier: 'N7', identifierType: { uuid: 'national', name: 'National' } }

// What is expected goes for each identifier of the patient, not just for the primary one: with
// `national` before `hospital`, both must carry ZAN1 as primary and N7 under National. A retired
// type loses its primary rank, so its number moves to the extra ones and no primary is left.
it.each<[string, PatientIdentifier[], string | undefined, Record<string, string>]>([
  ['a primary one alone', [hospital], 'ZAN1', {}],
  ['a primary one behind another', [national, hospital], 'ZAN1', { National: 'N7' }],
  [
    'one of an unknown type',
    [hospital, { identifier: 'X', identifierType: { uuid: 'new', display: 'New' } }],
    'ZAN1',
    { New: 'X' },
  ],
  [
    'one of a retired type',
    [{ ...hospital, identifierType: { ...hospital.identifierType, retired: true } }],
    undefined,
    { Hospital: 'ZAN1' },
  ],
])('tells each identifier what the patient is found by, with %s', (_, identifiers, primary, extra) => {
  const prepared = preparePatient({ ...aPatient(), identifiers }, types).identifiers
  expect(prepared?.map(one => [one.primaryIdentifier, one.extraIdentifiers])).toEqual(
    identifiers.map(() => [primary, extra]),
  )
})
