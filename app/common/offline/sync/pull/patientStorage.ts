import type { PatientRecord } from '../../../records/patient'
import { grouped } from './groupedWrite'
import type { ReadObject } from './objectReader'
import { storeWhatCanBe } from './objectStorage'
import { type KnownTypes, preparePatient } from './preparePatient'
import type { PullServices } from './pullServices'

/** Patients written in one go: a search on the device waits no longer than that takes. */
const GROUP = 100
/** A tablet stores on the thread that draws, so it rests after the first patient of a file and every tenth from there. */
const TABLET_GROUP = 10
const TABLET_REST = 100

/** Stores the patients of a file. */
export async function storePatients(services: PullServices, types: KnownTypes, patients: readonly PatientRecord[]): Promise<void> {
  const isTablet = services.offlineService.isAndroidApp()
  services.initSyncInfo.expectMore('patient', patients.length)
  let start = 0
  while (start < patients.length) {
    const size = !isTablet ? GROUP : start === 0 ? 1 : TABLET_GROUP
    const group = patients.slice(start, start + size)
    await storeWhatCanBe(
      services,
      group.map(patient => asRead(patient, types)),
      () => [],
    )
    services.initSyncInfo.saved('patient', group.length)
    start += size
    if (isTablet) await new Promise(resolve => setTimeout(resolve, TABLET_REST))
  }
}

const asRead = (patient: PatientRecord, types: KnownTypes): ReadObject => ({
  eventUuid: null,
  category: 'patient',
  path: `/openmrs/ws/rest/v1/patient/${patient.uuid}?v=full`,
  uuid: patient.uuid,
  recordUuid: patient.uuid,
  writes: [grouped('createPatient', { patient: preparePatient(patient, types) })],
})
