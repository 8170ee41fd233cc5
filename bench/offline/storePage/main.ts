/*
 * Runs the app's store in a page and offers it on `window` to benchmarks that fill, open and
 * search it. A generator makes the same groups of writes for filling and for the comparison, where
 * each group goes first to the store and then to a worker that inserts its rows plainly. Logging
 * in has to come before the rest, because it opens the database and stores the attribute types.
 * The times are in milliseconds and are taken inside the page, so the way to and from the test
 * process is not in them.
 */
import type { PlatformServices } from '../../../app/common/offline/platformServices'
import { platformServices } from '../../../app/common/offline/platformServices'
import type { GroupedWrite } from '../../../app/common/offline/store/localStore'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { createPage } from '../../../app/common/page/createPage'
import { pageServices } from '../../../app/common/page/services'
import type { PatientSearchParameters } from '../../../app/common/records/patientSearch'
import { encounterOf, patientNumber, spread, typeList } from './records'

/** As many records as the first synchronisation commits together. */
const GROUP = 100

const { services } = createPage<PlatformServices & StoreServices>(pageServices, platformServices, storeServices)
const { offlineDbInitialization, offlineDbService: store, offlineSearchDbService, offlineService } = services

/**
 * Gives no time if the work fails: the error goes on to the caller.
 */
async function timed<T>(work: () => Promise<T>): Promise<{ readonly time: number; readonly answer: T }> {
  const start = performance.now()
  const answer = await work()
  return { time: performance.now() - start, answer }
}

/**
 * The writes of a first synchronisation: the patients, and then the encounters of any of them, each group with its
 * marker.
 */
function* download(patients: number, encounters: number, uuids: string[] = []): Generator<GroupedWrite[]> {
  // A group is always full, so the counts asked for should be multiples of `GROUP`: 250 patients
  // would become 300.
  const group = <T>(start: number, make: (number: number) => T) =>
    Array.from({ length: GROUP }, (_, place) => make(start + place))
  for (let start = 0; start < patients; start += GROUP) {
    const records = group(start, patientNumber)
    // The caller may pass its own array and read the identifiers there afterwards. They are noted
    // before the group is handed out, and the encounters below need all of them.
    uuids.push(...records.map(({ uuid }) => uuid))
    yield records.map(patient => ({ operation: 'createPatient', args: [{ patient }] }))
  }
  for (let start = 0; start < encounters; start += GROUP) {
    // The remainder keeps the index within the patients asked for. Some patients may get several
    // encounters and others none.
    const records = group(start, number => encounterOf(uuids[spread(number, 12) % patients] ?? '', number))
    const writes = records.map((encounter): GroupedWrite => ({ operation: 'insertEncounterData', args: [encounter] }))
    // The marker is the last write of its group and names the group's first number: `event 0`,
    // `event 100` and so on.
    yield [...writes, { operation: 'insertMarker', args: ['encounter', `event ${start}`, []] }]
  }
}

/** Answers how long `plainWorker.ts` took to insert the rows of a group. */
const insertPlainly = (worker: Worker, writes: readonly GroupedWrite[]) =>
  new Promise<number>((done, failed) => {
    // The worker answers with a number when it succeeds and with the error itself when it fails,
    // so the type tells them apart. The handler is replaced at each call, so a group must be
    // answered before the next is sent.
    worker.onmessage = ({ data }) => (typeof data === 'number' ? done(data) : failed(data))
    worker.postMessage(writes)
  })

const device = {
  async logIn() {
    offlineService.setAppPlatform('chrome-app')
    offlineService.setItem('LoginInformation', { currentLocation: { display: 'OPD' } })
    offlineService.setItem('userData', { results: [{ username: 'nurse' }] })
    await offlineDbInitialization()
    await store.insertReferenceData('PersonAttributeType', typeList, null)
  },

  async fill(patients: number) {
    // Zero encounters leaves only the patients' groups, without markers.
    for (const writes of download(patients, 0)) await store.writeGroup(writes)
  },

  /** Group by group in turns, so that whatever else the machine does slows both alike. */
  async writeBesidePlainInserts(patients: number, encounters: number) {
    const worker = new Worker(new URL('./plainWorker.ts', import.meta.url), { type: 'module' })
    const uuids: string[] = []
    const result = { store: 0, plain: 0, patients: 0, encounters: 0 }
    // The generator makes a group only when the loop asks for it, so making the records counts for
    // neither side.
    for (const writes of download(patients, encounters, uuids)) {
      result.store += (await timed(() => store.writeGroup(writes))).time
      result.plain += await insertPlainly(worker, writes)
    }
    // Counts what can be read back rather than what was sent, after all the timing is done. Each
    // encounter belongs to one patient, so adding up the patients' lists counts it once.
    for (const uuid of uuids) {
      if (await store.getPatientByUuid(uuid)) result.patients++
      result.encounters += (await store.getEncountersByPatientUuid(uuid)).length
    }
    return result
  },

  /** What a page that searches does before anybody can type. */
  open: () =>
    timed(async () => {
      // Benchmarks call this on a newly loaded page without logging in again, so it depends on
      // what `logIn` left in the browser.
      const database = await offlineDbInitialization()
      await offlineSearchDbService.rehearse()
      return database
    }),

  // The time covers the whole call through the search service, and only the page of results is
  // handed back.
  search: (parameters: PatientSearchParameters) =>
    timed(async () => (await offlineSearchDbService.search(parameters)).data.pageOfResults),
}

export type Device = typeof device
Object.assign(window, { device })
