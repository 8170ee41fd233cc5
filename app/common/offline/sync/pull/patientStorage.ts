import type { PatientRecord } from '../../../records/patient'
import { pause } from '../../../util/calls/pause'
import { isRefusedByStore } from '../../store/core/storeFailure'
import { patientPath, patientWrites } from './eventObjects'
import { postponed, type ReadObject } from './objectReader'
import { storeWhatCanBe } from './objectStorage'
import type { Pull } from './pullServices'

/**
 * Patients written in one go. Each group rewrites much of the indexes, so small ones are slow; a search waits for one
 * to end.
 */
const GROUP = 500
/**
 * A tablet stores on the thread that draws, so it rests after the first patient of a file and every tenth from there.
 */
const TABLET_GROUP = 10
const TABLET_REST = 100

/** Stores the patients of a file. */
export async function storePatients(pull: Pull, patients: readonly PatientRecord[]): Promise<void> {
  const { initSyncInfo, offlineService } = pull.services
  const store = async (start: number, end: number) => {
    const group = patients.slice(start, end).map(patient => asRead(patient, pull))
    await storeWhatCanBe(pull, group)
    initSyncInfo.saved('patient', group.length)
  }
  initSyncInfo.expectMore('patient', patients.length)
  if (!offlineService.isAndroidApp()) {
    for (let start = 0; start < patients.length; start += GROUP) await store(start, start + GROUP)
    return
  }
  for (let start = 0, end = 1; start < patients.length; start = end, end += TABLET_GROUP) {
    await store(start, end)
    if (end <= patients.length) await pause(TABLET_REST)
  }
}

function asRead(patient: PatientRecord, pull: Pull): ReadObject {
  const recordUuid = patient.uuid
  const named = { eventUuid: null, category: 'patient', path: patientPath(recordUuid), recordUuid, writes: [] }
  try {
    return { ...named, writes: patientWrites(patient, pull) }
  } catch (failure) {
    if (!isRefusedByStore(failure)) throw failure
    return postponed(named)
  }
}
