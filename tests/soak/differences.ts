import { editedParts } from '../../app/common/domain/registration/editedParts'
import { attributeTypes } from '../../sandbox/server/hospital/registry'
import type { PatientFile } from './page/device'

type Fields = Readonly<Record<string, unknown>>

/** The server never gets to know these. */
const ONLY_ON_DEVICE = ['localUuid', 'observationFates']

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const isLive = (entry: unknown) => !(isRecord(entry) && entry.voided)
const nameOf = (entry: unknown) => (isRecord(entry) ? String(entry.uuid ?? entry.existingObs) : String(entry))

/** By name, so that the order of a list counts for nothing. */
const fieldsOf = (value: unknown): Fields => {
  if (!Array.isArray(value)) return isRecord(value) ? value : {}
  return Object.fromEntries(value.filter(isLive).map(entry => [nameOf(entry), entry]))
}

/** Nothing, none and no are the same. */
const isEmpty = (value: unknown): boolean =>
  isRecord(value) ? Object.values(fieldsOf(value)).every(isEmpty) : (value || null) === null && value !== 0

const textOf = (value: unknown) => String(JSON.stringify(value)).slice(0, 100)

function differences(onDevice: unknown, atServer: unknown, path = ''): string[] {
  if (!isRecord(onDevice) || !isRecord(atServer)) {
    const isSame = onDevice === atServer || (isEmpty(onDevice) && isEmpty(atServer))
    return isSame ? [] : [`${path} is ${textOf(onDevice)} and not ${textOf(atServer)}`]
  }
  const [own, other] = [fieldsOf(onDevice), fieldsOf(atServer)]
  return [...new Set([...Object.keys(own), ...Object.keys(other)])]
    .filter(name => !ONLY_ON_DEVICE.includes(name))
    .flatMap(name => differences(own[name], other[name], `${path}/${name}`))
}

/** Every field in which the device's copy of a patient's file says something else than the server. */
export function differingFields(onDevice: PatientFile, atServer: PatientFile): string[] {
  const [own, patient] = [onDevice.patient, atServer.patient]
  return [
    // A device keeps numbers and answers in a form of its own.
    ...(own && patient ? editedParts(patient, own, attributeTypes) : [`patient is ${textOf(own)}`]),
    ...atServer.encounters.flatMap(encounter => {
      const { encounterUuid } = encounter
      const copy = onDevice.encounters.find(each => each.encounterUuid === encounterUuid)
      return differences(copy, encounter, encounterUuid)
    }),
  ]
}
