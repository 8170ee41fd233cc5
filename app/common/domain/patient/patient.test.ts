// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { anAttribute, aPatient, attributeTypes } from '../../records/testRecords'
import { PatientContextMapper } from './patientContextMapper'
import { PatientMapper } from './patientMapper'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 5, 12) }))
afterEach(() => void vi.useRealTimers())

const translation = { translate: (key: string) => key.split('_')[1]?.toLowerCase() ?? key }
const sources = { patientImageUrlByPatientUuid: '/patientImage?patientUuid=', genderMap: { F: 'Female <b>' } }
const map = (patient: ReturnType<typeof aPatient>, config = {}) => {
  const { person } = patient
  return new PatientMapper(config, sources, translation).map({
    ...patient,
    person: { ...person, preferredName: person.names?.[0], preferredAddress: person.addresses?.[0] },
  })
}

it('shows a patient in one flat record, with every text escaped', () => {
  const patient = aPatient({
    uuid: 'p1',
    familyName: '',
    birthdate: '1992-03-20T00:00:00.000+0530',
    identifier: 'ZAN1',
    phone: '98',
    // As a device has saved them.
    attributes: [
      { attributeType: { uuid: 'blood' }, value: 'A<B' },
      { attributeType: { uuid: 'until' }, value: '2027-03-05T00:00:00.000+1400' },
      { attributeType: { uuid: 'since' }, value: 'Spring of 2019' },
    ],
  })
  const shown = map(patient, {
    personAttributeTypes: [
      { ...attributeTypes.phone, description: 'Phone' },
      { uuid: 'blood', name: 'bloodGroup' },
      { uuid: 'until', name: 'validUntil', format: 'org.openmrs.util.AttributableDate' },
      { uuid: 'since', name: 'validSince', format: 'org.openmrs.util.AttributableDate' },
    ],
  })
  expect(shown).toMatchObject({
    name: 'Asha ',
    familyName: '',
    ageText: '33 <span> years </span>11<span> months </span>16<span> days </span>',
    genderText: '<span>Female &lt;b&gt;</span>',
    birthdate: new Date(1992, 2, 20),
    registrationDate: new Date('2026-12-01T09:00:00Z'),
    identifier: 'ZAN1',
    image: expect.stringContaining('/patientImage?patientUuid=p1&'),
    address: { cityVillage: 'Rampur', countyDistrict: '' },
    phoneNumber: { label: 'Phone', value: '98', isDateField: false },
    validUntil: { value: '2027-03-05', isDateField: true },
    validSince: { value: 'Spring of 2019' },
    bloodGroupText: '<span>A&lt;B</span>',
  })
})

it('does not go on showing a photo that has been taken anew since the page was opened', () => {
  const patient = aPatient()
  const { image } = map(patient)
  expect(map(patient).image).toBe(image)
  vi.advanceTimersByTime(60_000)
  expect(map(patient).image).not.toBe(image)
})

it('shows what is known of a patient of whom little is known', () => {
  const patient = { ...aPatient({ birthdate: null, gender: undefined, phone: '98' }), identifiers: undefined }
  const shown = map({ ...patient, person: { ...patient.person, gender: undefined, addresses: [] } })
  expect(shown).toMatchObject({ ageText: '', genderText: null, address: {}, birthtime: null })
  for (const field of ['birthdate', 'identifier', 'phoneNumber']) expect(shown).not.toHaveProperty(field)
})

it('has each field of the address that the hospital may want to be shown', () => {
  const patient = aPatient()
  const address = { address4: 'Ward 3', postalCode: '10900' }
  expect(map({ ...patient, person: { ...patient.person, addresses: [address] } }).address).toMatchObject(address)
})

it('puts at the head of a page what was asked for and is there', () => {
  const patient = aPatient({
    identifier: 'ZAN1',
    nationalId: '44',
    phone: '98',
    attributes: [anAttribute('phone', '99')],
  })
  const rows = [{ attributeTypeId: 1, uuid: attributeTypes.phone.uuid, attributeName: 'phoneNumber', format: '' }]
  expect(
    new PatientContextMapper().map(patient, ['fatherName', 'phoneNumber'], rows, ['National ID', 'Passport']),
  ).toMatchObject({
    givenName: 'Asha',
    identifier: 'ZAN1',
    additionalPatientIdentifiers: { 'National ID': '44' },
    personAttributes: { phoneNumber: { description: 'phoneNumber', value: '99' } },
  })
  const plain = new PatientContextMapper().map(patient)
  for (const field of ['additionalPatientIdentifiers', 'personAttributes']) expect(plain).not.toHaveProperty(field)
})

it('shows no value that was voided, wherever it stands in the list', () => {
  const wrongGroup = { attributeType: { uuid: 'blood', display: 'bloodGroup' }, display: 'AB+', voided: true }
  const patient = aPatient({ phone: '98', attributes: [{ ...anAttribute('phone', '99'), voided: true }, wrongGroup] })
  const shown = map(patient, { personAttributeTypes: [attributeTypes.phone] })
  expect([shown.phoneNumber, shown.bloodGroupText]).toEqual([expect.objectContaining({ value: '98' }), undefined])
  const rows = [{ attributeTypeId: 1, uuid: attributeTypes.phone.uuid, attributeName: 'phoneNumber', format: '' }]
  expect(new PatientContextMapper().map(patient, ['phoneNumber'], rows).personAttributes?.phoneNumber?.value).toBe('98')
})
