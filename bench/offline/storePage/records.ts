import {
  anAttribute,
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
} from '../../../app/common/records/testRecords'

const given =
  'Anil Asha Bina Bikram Chandra Deepa Dhan Durga Ganesh Gauri Gopal Hari Hema Indira Jamuna Kamala Kishan Lata Laxmi Madan Maya Mohan'.split(
    ' ',
  )
const more =
  'Narayan Nirmala Parvati Prem Pushpa Radha Raju Rekha Rupa Sarita Shanti Shyam Sunita Suraj Tara Tej Tulsi Uma Umesh Yashoda'.split(
    ' ',
  )
const middle = ['', '', 'Devi', 'Kumar', 'Bahadur', 'Maya']
const starts =
  'Adhi Bhan Bhat Bis Chau Dha Gha Gur Jos Kar Khad Kun Lam Mag Mahar Neg Pan Pok Rai Ran Raw Sher Shres Tam Tha Upr'.split(
    ' ',
  )
const ends = 'kari dari ta ht dhary mi le ung hi ki ka war a ar a i t harel mal a at pa tha ang pa eti'.split(' ')

/** Looks like chance, and is the same in every run. Each salt gives numbers of its own. */
export function spread(number: number, salt: number): number {
  const mix = (value: number) => Math.imul(value ^ (value >>> 16), 0x45d9f3b)
  const mixed = mix(mix(number * 64 + salt + 1))
  return (mixed ^ (mixed >>> 16)) >>> 0
}
const pick = <T>(values: readonly T[], number: number, salt: number) =>
  values[spread(number, salt) % values.length] as T

/** Patients come to a device only roughly in the order of their creation. */
const MONTH = 30 * 24 * 60 * 60 * 1000

/** Patient `number` of a district: a name, one or two identifiers, an address and two attributes. */
export const patientNumber = (number: number) =>
  aPatient({
    givenName: pick([...given, ...more], number, 1),
    middleName: pick(middle, number, 2),
    familyName: pick(starts, number, 3) + pick(ends, number, 4),
    identifier: `ZAN${200_000 + number}`,
    nationalId: number % 3 ? undefined : `${10 + (spread(number, 5) % 89)}-${10_000 + (spread(number, 6) % 89_999)}`,
    village: `${pick(starts, number, 7)}${pick(['pur', 'gaon', 'khola', 'danda'], number, 8)}`,
    phone: `98${10_000_000 + (spread(number, 9) % 89_999_999)}`,
    attributes: [anAttribute('fatherName', `${pick(given, number, 10)} ${pick(starts, number, 11)}`)],
    dateCreated: new Date(Date.UTC(2022, 0, 1) + number * 3_000_000 + (spread(number, 13) % MONTH)).toISOString(),
  })

export const typeList = { results: Object.values(attributeTypes) }

/** An encounter of about 1 KB. */
export const encounterOf = (patientUuid: string, number: number) =>
  anEncounter({
    patientUuid,
    visitUuid: patientUuid,
    visitType: 'Field',
    visitTypeUuid: '2b8e3282-3023-4098-b3c6-75332d281544',
    locationUuid: '8d6c993e-71c2-4e0b-9a55-3f1c0b7d4e21',
    encounterDateTime: new Date(Date.UTC(2024, 0, 1) + number * 60_000).toISOString(),
    observations: [anObservation('Pulse', 60 + (number % 60)), anObservation('Temperature', 97 + (number % 5))],
  })
