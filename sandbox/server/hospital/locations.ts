/*
 * Builds the places of the hospital once, when the module is loaded, and finds them by identifier
 * or name. Identifiers are derived from names, so a location can point to its visit location
 * before that one is built; the name given for it must therefore be spelt as in the list.
 */
import type { NamedRecord } from '../../../app/common/records/common'
import { type AddressEntry, addressEntries, addressOf } from './places'
import { uuidOf } from './seed'

interface HospitalLocation extends NamedRecord {
  readonly id: number
  readonly name: string
  readonly tags: readonly string[]
  /** The location to which the visits of its patients belong. */
  readonly visitLocation: string
}

const fields = [
  'address1',
  'address2',
  'address3',
  'address4',
  'address5',
  'address6',
  'cityVillage',
  'countyDistrict',
  'stateProvince',
  'country',
  'postalCode',
]
/**
 * Every address field is present as null, so a location without a place, or with a partial
 * address, still has all the keys.
 */
const noAddress = Object.fromEntries(fields.map(field => [field, null]))

function location(
  id: number,
  name: string,
  place: AddressEntry | undefined,
  tags: string[],
  visitLocation = 'District Hospital',
): HospitalLocation {
  const address = { ...noAddress, ...(place ? addressOf(place) : {}) }
  return {
    id,
    uuid: uuidOf('location', name),
    name,
    display: name,
    ...address,
    retired: false,
    tags,
    visitLocation: uuidOf('location', visitLocation),
  }
}

/**
 * An entry that isn't found gives undefined, which leaves the address null and doesn't fail.
 */
const district = addressEntries.find(entry => entry.code === '0801')
const clinicVillage = addressEntries.find(entry => entry.name === 'Kafalgaon')
const login = 'Login Location'

/**
 * Wards and departments fall back on the District Hospital for their visits; the clinic names
 * itself.
 */
export const locations: readonly HospitalLocation[] = [
  location(1, 'District Hospital', district, ['Visit Location']),
  location(2, 'OPD', district, [login]),
  location(3, 'Ward 7', district, [login]),
  location(4, 'Village Clinic', clinicVillage, [login, 'Visit Location'], 'Village Clinic'),
  location(5, 'Laboratory', district, []),
  location(6, 'Pharmacy', district, []),
]

export const locationByUuid = (uuid: string): HospitalLocation | undefined =>
  locations.find(place => place.uuid === uuid)
export const locationNamed = (name: string): HospitalLocation | undefined =>
  locations.find(place => place.name === name)
