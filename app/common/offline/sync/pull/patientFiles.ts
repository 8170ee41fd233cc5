import { hasList, isList } from '../../../page/http/answers'
import type { RequestOptions } from '../../../page/http/http'
import type { Marker } from '../../../records/metadata'
import type { PatientRecord } from '../../../records/patient'
import { allEnded } from '../../../util/calls/allEnded'
import { fewAtATime } from '../../../util/calls/fewAtATime'
import { inOrder } from '../../../util/calls/inOrder'
import { grouped } from '../../store/groupedWrite'
import { storeOf } from '../../store/storeOf'
import type { EventLogService } from '../eventLogService'
import { markerOf, readEvents, runCategory } from './categoryRun'
import { isUnknownPlace } from './eventFeed'
import { type FileEnd, forgetBeginnings, formerPlace, LoadedFiles } from './loadedFiles'
import { storePatients } from './patientStorage'
import type { Pull } from './pullServices'

interface PatientFile extends FileEnd {
  readonly patients: readonly PatientRecord[]
}

/** Files are large: the next one comes while this one is stored, and no more are held. */
const WIDTH = { lanes: 1, ahead: 2 }
/** While one area's patients rest on a tablet, those of others are stored. Of each area a file or two is held. */
const AREAS_AT_A_TIME = 4
/**
 * A request that waits for one of the browser's connections counts as unanswered after a while, and a hospital can have
 * many areas. The other categories need connections too.
 */
const REQUESTS_AT_A_TIME = 2

type Ask = EventLogService['getDataForUrl']

/**
 * Fills a new device from the files that the server has prepared, and leaves the patients' marker where these end. Without
 * files, as for a login location that lies in no area, the event log brings everybody.
 */
export async function loadPatientFiles(pull: Pull): Promise<void> {
  const marker = await markerOf(pull, 'patient')
  const isBegun = Boolean(marker.lastReadEventUuid)
  const last = isBegun ? null : await loadAll(pull, marker)
  if (last)
    await storeOf(pull.services).writeGroup([grouped('insertMarker', 'patient', last, marker.filters)], pull.database)
  else await runCategory({ ...pull, isInitial: !isBegun }, 'patient')
  forgetBeginnings(pull)
}

/** Answers the event up to which the device then has the patients of every filter; nothing when there are no files. */
async function loadAll(pull: Pull, marker: Marker): Promise<string | null> {
  const filters = marker.filters ?? []
  const { eventLogService } = pull.services
  const ask = fewAtATime(REQUESTS_AT_A_TIME, <T>(url: string, options?: RequestOptions) =>
    eventLogService.getDataForUrl<T>(url, options),
  )
  const load = fewAtATime(AREAS_AT_A_TIME, (filter: string) => loadFilter(pull, ask, filter))
  const ends = await allEnded(filters.map(filter => load(filter)))
  const withoutFiles = filters.filter((_, place) => !ends[place])
  if (withoutFiles.length === filters.length) return null
  // Nobody who was deleted since then is in any file, but may be on the device.
  const places = [...ends, formerPlace(pull)].flatMap(place => place ?? [])
  const end = await earliest(pull, marker, [...new Set(places)])
  // The marker is about to pass the events of these filters too, and no file has brought their patients.
  if (withoutFiles.length) await readEvents(pull, { ...marker, filters: withoutFiles })
  return end ?? null
}

/** What the server has prepared for one filter. */
const preparedFiles = ({ constants }: Pull['services'], ask: Ask, filter: string) => ({
  askNames: async () => {
    const url = constants.preprocessedPatientFilesUrl + encodeURIComponent(filter)
    return (await ask<readonly string[]>(url, { accepts: isList })).data
  },
  read: async (name: string): Promise<PatientFile> => {
    const { data } = await ask<Omit<PatientFile, 'name'>>(constants.preprocessedPatientUrl + encodeURIComponent(name), {
      accepts: hasList('patients'),
    })
    return { ...data, name }
  },
})

/** Loads the files of one filter that this database doesn't have yet. Answers the event that the log is to be read from. */
async function loadFilter(pull: Pull, ask: Ask, filter: string, isRepeated = false): Promise<string | null> {
  const prepared = preparedFiles(pull.services, ask, filter)
  const loaded = new LoadedFiles(pull, filter)
  const store = async (files: readonly PatientFile[]) => {
    for (const file of files) {
      loaded.begin(file)
      await storePatients(pull, file.patients)
      loaded.add(file)
    }
  }
  const names = await prepared.askNames()
  const missing = names.filter(name => !loaded.has(name))
  await inOrder(missing.values(), prepared.read, store, WIDTH)
  const isOutdated = await arePreparedAnew(prepared, loaded, names, missing)
  if (isOutdated && !isRepeated) {
    loaded.forget(names)
    return loadFilter(pull, ask, filter, true)
  }
  const lastReadEventUuid = loaded.endOf(names, isOutdated)
  // Who has come since then would be missing, and registered a second time, until the next synchronisation.
  if (lastReadEventUuid)
    await readEvents({ ...pull, isInitial: false }, { markerName: 'patient', filters: [filter], lastReadEventUuid })
  return lastReadEventUuid
}

/** Meanwhile the server may have made all files anew, with other patients in each, and more of them. */
async function arePreparedAnew(
  { askNames, read }: ReturnType<typeof preparedFiles>,
  loaded: LoadedFiles,
  names: readonly string[],
  missing: readonly string[],
): Promise<boolean> {
  if (missing.length > 0 && (await askNames()).some(name => !loaded.has(name))) return true
  const [first] = names
  const cameAtOnce = names.length === 1 && missing.length === 1
  return first !== undefined && !cameAtOnce && !loaded.isSame(await read(first))
}

/** What the log holds after the end of a file. */
interface Rest {
  readonly uuid: string
  /** The first page of it. */
  readonly events: readonly unknown[]
  readonly left: number
}

/** Between two questions the log may have grown by more than the ends lie apart. Then one page shows both of them. */
const isEarlier = (one: Rest, other: Rest): boolean =>
  one.events.includes(other.events[0]) || (!other.events.includes(one.events[0]) && one.left > other.left)

/** The files of different filters can end at different events. Nothing is missed from the earliest on. */
async function earliest({ services }: Pull, { filters }: Marker, ends: readonly string[]): Promise<string | undefined> {
  if (ends.length < 2) return ends[0]
  const restAfter = fewAtATime(REQUESTS_AT_A_TIME, async (uuid: string): Promise<Rest> => {
    try {
      const { data } = await services.eventLogService.getEventsFor('patient', { filters, lastReadEventUuid: uuid })
      const events = data?.events?.map(event => event.uuid) ?? []
      return { uuid, events, left: data?.pendingEventsCount ?? 0 }
    } catch (failure) {
      // The next download will begin the log anew.
      if (isUnknownPlace(failure)) return { uuid, events: [], left: Number.POSITIVE_INFINITY }
      throw failure
    }
  })
  const rests = await Promise.all(ends.map(uuid => restAfter(uuid)))
  return rests.reduce((first, next) => (isEarlier(next, first) ? next : first)).uuid
}
