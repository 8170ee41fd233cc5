import { primaryIdentifierOf } from '../../../domain/patient/identifierText'
import type { PatientProfile, PatientRecord } from '../../../records/patient'
import { isRefusedByStore } from '../../store/core/storeFailure'
import { grouped } from '../../store/groupedWrite'
import { storeOf } from '../../store/storeOf'
import type { ReadObject } from './objectReader'
import { storeObjects } from './objectStorage'
import type { Pull } from './pullServices'

/** What the store didn't take, and why. */
export interface Refused {
  readonly object: ReadObject
  readonly failure: Error
}

interface Holder {
  readonly object: ReadObject
  /** The patient as the device has her. */
  readonly stored: PatientProfile
}

type Holders = ReadonlyMap<unknown, Holder>

function patientOf({ writes }: ReadObject): PatientRecord | undefined {
  for (const write of writes) if (write.operation === 'createPatient') return write.args[0].patient
  return undefined
}

/**
 * Two patients whose cards were interchanged have each other's number on the device, and the store takes neither before
 * the other. So one gives hers up, the one who is to have it is stored, then who is to have that one's, and so on.
 * Answers those that the store doesn't take even so.
 */
export async function storeInterchanged(pull: Pull, refused: readonly Refused[]): Promise<readonly Refused[]> {
  const holders = await holdersOf(pull, refused)
  const stored = new Set<ReadObject>()
  const left: Refused[] = []
  for (const each of refused) {
    if (stored.has(each.object)) continue
    const ring = ringOf(each.object, holders)
    if (await storeBackwards(pull, ring, holders)) for (const object of ring) stored.add(object)
    else left.push(each)
  }
  return left
}

/** What was refused, by the number that its patient has on the device. */
async function holdersOf({ database, services }: Pull, refused: readonly Refused[]): Promise<Holders> {
  const holders = new Map<unknown, Holder>()
  for (const { object } of refused) {
    const uuid = patientOf(object)?.uuid
    const stored = uuid && (await storeOf(services).getPatientByUuid(uuid, database))
    const identifier = stored && primaryIdentifierOf(stored.patient)
    if (identifier) holders.set(identifier, { object, stored })
  }
  return holders
}

/** Who has the number that a patient is to get. */
function holderFor(object: ReadObject, holders: Holders): Holder | undefined {
  const patient = patientOf(object)
  return patient && holders.get(primaryIdentifierOf(patient))
}

function ringOf(object: ReadObject, holders: Holders): readonly ReadObject[] {
  const ring = new Set<ReadObject>()
  for (let next: ReadObject | undefined = object; next && !ring.has(next); next = holderFor(next, holders)?.object)
    ring.add(next)
  return [...ring]
}

const without = ({ patient, ...beside }: PatientProfile): PatientProfile => ({
  ...beside,
  patient: { ...patient, identifiers: [] },
})

async function storeBackwards(pull: Pull, ring: readonly ReadObject[], holders: Holders): Promise<boolean> {
  const last = ring.at(-1)
  const first = last && holderFor(last, holders)
  const asBefore = first ? [{ ...first.object, writes: [grouped('createPatient', first.stored)] }] : []
  const withoutNumber = first ? [{ ...first.object, writes: [grouped('createPatient', without(first.stored))] }] : []
  if (await isStored(pull, [...withoutNumber, ...ring.toReversed()])) return true
  // On a tablet she stands without her number now.
  await isStored(pull, asBefore)
  return false
}

async function isStored(pull: Pull, objects: readonly ReadObject[]): Promise<boolean> {
  try {
    await storeObjects(pull, objects)
    return true
  } catch (failure) {
    if (!isRefusedByStore(failure)) throw failure
    return false
  }
}
