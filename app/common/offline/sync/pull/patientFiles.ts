import type { Marker } from '../../../records/metadata'
import type { PatientRecord } from '../../../records/patient'
import type { LoginInformation, UserRecord } from '../../../records/user'
import { allEnded } from '../../../util/allEnded'
import { inOrder } from '../../../util/inOrder'
import { storeOf } from '../../store/storeOf'
import { markerOf, readEvents } from './categoryRun'
import { storePatients } from './patientStorage'
import type { KnownTypes } from './preparePatient'
import type { PullServices } from './pullServices'

interface PatientFile {
  readonly patients: readonly PatientRecord[]
  readonly lastReadEventUuid: string | null
}

type LoadedFiles = Readonly<Record<string, readonly string[]>>

/** Fills a new device from the files that the server has prepared, and leaves the patients' marker where these end. */
export async function loadPatientFiles(services: PullServices, types: KnownTypes): Promise<void> {
  const marker = await markerOf(services, 'patient')
  const last = marker.lastReadEventUuid ?? (await loadAll(services, types, marker))
  await storeOf(services).insertMarker('patient', last, marker.filters)
}

async function loadAll(services: PullServices, types: KnownTypes, marker: Marker): Promise<string | null> {
  const database = await databaseName(services)
  const ends = await allEnded((marker.filters ?? []).map(filter => loadFilter(services, types, database, { ...marker, filters: [filter] })))
  return earliest(services, marker, [...new Set(ends.flatMap(end => end ?? []))])
}

async function databaseName({ dbNameService, offlineService }: PullServices): Promise<string> {
  const users = offlineService.getItem<{ readonly results: readonly UserRecord[] }>('userData')
  const login = offlineService.getItem<LoginInformation>('LoginInformation')
  return dbNameService.getDbName(users?.results[0]?.username ?? '', login?.currentLocation.display)
}

/** Loads the files of one filter that this database doesn't have yet. Answers the last event that they cover. */
async function loadFilter(services: PullServices, types: KnownTypes, database: string, marker: Marker): Promise<string | null> {
  const { constants, eventLogService, offlineService } = services
  const loaded = () => offlineService.getItem<LoadedFiles>('synced') ?? {}
  const { data: names } = await eventLogService.getDataForUrl<readonly string[]>(
    constants.preprocessedPatientFilesUrl + encodeURIComponent(`${marker.filters}`),
  )
  // The server has prepared none for this filter: its patients, if any, are only in the event log.
  if (!names.length) return readEvents(services, types, marker, () => [])

  let end: string | null = null
  const read = async (name: string) => {
    const { data } = await eventLogService.getDataForUrl<PatientFile>(constants.preprocessedPatientUrl + encodeURIComponent(name))
    return { ...data, name }
  }
  const store = async (files: readonly (PatientFile & { readonly name: string })[]) => {
    for (const { name, patients, lastReadEventUuid } of files) {
      await storePatients(services, types, patients)
      offlineService.setItem('synced', { ...loaded(), [database]: [...(loaded()[database] ?? []), name] })
      end = lastReadEventUuid
    }
  }
  const missing = names.filter(name => !loaded()[database]?.includes(name))
  await inOrder((missing.length ? missing : names.slice(-1)).values(), read, store, { lanes: 2, ahead: 2 })
  return end
}

/** The files of different filters can end at different events. Nothing is missed from the one with the most events after it. */
async function earliest({ eventLogService }: PullServices, { filters }: Marker, ends: readonly string[]): Promise<string | null> {
  if (ends.length < 2) return ends[0] ?? null
  const pages = ends.map(async uuid => {
    const { data } = await eventLogService.getEventsFor('patient', { filters, lastReadEventUuid: uuid })
    return { uuid, left: data?.pendingEventsCount ?? 0 }
  })
  return (await Promise.all(pages)).reduce((first, next) => (next.left > first.left ? next : first)).uuid
}
