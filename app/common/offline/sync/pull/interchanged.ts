import type { PatientRecord } from '../../../records/patient'
import { grouped } from '../../store/groupedWrite'
import { storeOf } from '../../store/storeOf'
import type { ReadObject } from './objectReader'
import { isRefusal, storeObjects } from './objectStorage'
import type { Pull } from './pullServices'

/** What the store didn't take, and why. */
export interface Refused {
  readonly object: ReadObject
  readonly failure: Error
}

function patientOf({ writes }: ReadObject): PatientRecord | undefined {
  for (const write of writes) if (write.operation === 'createPatient') return write.args[0].patient
  return undefined
}

const numberOf = (patient: PatientRecord | undefined) => patient?.identifiers?.[0]?.primaryIdentifier

/**
 * Two patients whose cards were interchanged have each other's number on the device, and the store takes neither before
 * the other. So a patient is stored together with the one who has her number, and so on, when all have first given up
 * theirs. Answers those that the store doesn't take even so.
 */
export async function storeInterchanged(pull: Pull, refused: readonly Refused[]): Promise<readonly Refused[]> {
  const holders = await holdersOf(pull, refused)
  const stored = new Set<ReadObject>()
  const left: Refused[] = []
  for (const each of refused) {
    if (stored.has(each.object)) continue
    const ring = ringOf(each.object, holders)
    if (await storeTogether(pull, ring)) for (const object of ring) stored.add(object)
    else left.push(each)
  }
  return left
}

/** What was refused, by the number that its patient has on the device. */
async function holdersOf({ database, services }: Pull, refused: readonly Refused[]) {
  const holders = new Map<unknown, ReadObject>()
  for (const { object } of refused) {
    const uuid = patientOf(object)?.uuid
    const stored = uuid && (await storeOf(services).getPatientByUuid(uuid, database))
    if (stored) holders.set(numberOf(stored.patient), object)
  }
  return holders
}

function ringOf(object: ReadObject, holders: ReadonlyMap<unknown, ReadObject>): readonly ReadObject[] {
  const ring = new Set<ReadObject>()
  for (
    let next: ReadObject | undefined = object;
    next && !ring.has(next);
    next = holders.get(numberOf(patientOf(next)))
  )
    ring.add(next)
  return [...ring]
}

async function storeTogether(pull: Pull, ring: readonly ReadObject[]): Promise<boolean> {
  const withoutNumbers = ring.flatMap(each => {
    const patient = patientOf(each)
    return patient ? [{ ...each, writes: [grouped('createPatient', { patient: { ...patient, voided: true } })] }] : []
  })
  if (withoutNumbers.length === 0) return false
  try {
    await storeObjects(pull, [...withoutNumbers, ...ring])
    return true
  } catch (failure) {
    if (!isRefusal(failure)) throw failure
    return false
  }
}
