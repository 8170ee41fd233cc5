import type { PatientIdentifier, PatientRecord } from '../../../records/patient'
import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import { AddressFields } from '../addressFields'
import { identifierTaken, noRoomLeft, StoreFailure } from '../core/storeFailure'
import type { AndroidOfflineService } from './nativeObjects'
import { json, readAnswer as read, succeeds } from './shellAnswers'

type Shell = Pick<AndroidOfflineService, 'getMarker' | 'insertMarker' | 'search'>

/** Holds nothing but what is written to see whether there is room. */
const TRIAL = 'room'
/** What a record takes in the database beside its text, which an encounter's observations take a second time. */
const MARGIN = ' '.repeat(20_000)

/** A shell needs a field of the address, whatever is searched for. */
export const withAddressField = (parameters: PatientSearchParameters): PatientSearchParameters => ({
  ...parameters,
  addressFieldName: parameters.addressFieldName || AddressFields.CITY_VILLAGE,
})

const found = (shell: Pick<Shell, 'search'>, parameters: PatientSearchParameters) =>
  read<PatientSearchAnswer>(shell.search(json(withAddressField(parameters)))).data.pageOfResults

export const hasPatients = (shell: Pick<Shell, 'search'>): boolean => found(shell, { startIndex: 0 }).length > 0

/** Whether another patient has the number. The shell's search finds it also as a part of longer ones. */
function isTaken(shell: Shell, identifier: string, uuid: string): boolean {
  for (let startIndex = 0; ; ) {
    const page = found(shell, { identifier, startIndex })
    if (page.some(other => other.identifier === identifier && other.uuid !== uuid)) return true
    if (page.length === 0) return false
    startIndex += page.length
  }
}

const numbersOf = (identifiers: readonly PatientIdentifier[] = []) => [
  ...new Set(identifiers.flatMap(({ primaryIdentifier }) => primaryIdentifier || [])),
]

/** The shell tells only that it has failed. What it can still do tells why. */
function whyNotStored(shell: Shell, record: unknown, patient: PatientRecord | undefined): StoreFailure {
  if (!succeeds(() => shell.getMarker(TRIAL))) return new StoreFailure('failed', "The tablet's store does not answer")
  const taken = patient && numbersOf(patient.identifiers).find(number => isTaken(shell, number, patient.uuid))
  if (taken) return identifierTaken(taken)
  if (!succeeds(() => shell.insertMarker(TRIAL, null, json([json(record).repeat(2) + MARGIN])))) return noRoomLeft()
  shell.insertMarker(TRIAL, null, json([]))
  return new StoreFailure('refused', "A record breaks a rule of the tablet's store")
}

/** Does what stores a record, of which `patient` is the one whose numbers must be her own. */
export function explained<T>(shell: Shell, record: unknown, store: () => T, patient?: PatientRecord): T {
  try {
    return store()
  } catch (failure) {
    throw failure instanceof StoreFailure ? failure : whyNotStored(shell, record, patient)
  }
}
