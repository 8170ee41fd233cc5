/*
 * Measures inside the browser how long the app takes to fill a new device, and times similar work
 * done without the app beside it. On loading, it fetches a task, sets the device up, runs the one
 * measurement that the task names and posts the figures back. The measurements share the services
 * and their store, so the setup has to be finished first, and later steps build on the markers
 * that the filling leaves there.
 */
import { type RuntimeServices, runtimeServices } from '../../../app/common/appFramework/runtimeServices'
import { storeOf } from '../../../app/common/offline/store/storeOf'
import { type StoreServices, storeServices } from '../../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../../app/common/offline/sync/syncServices'
import { createPage } from '../../../app/common/page/createPage'
import { type PageServices, pageServices } from '../../../app/common/page/services'
import type { NamedRecord } from '../../../app/common/records/common'
import { deviceStrategies } from '../../../app/common/strategies/device'
import { type Feed, get, readBare } from './bare'
import { bringShell, readStored, storeBare } from './tablet'

export interface Task {
  readonly measures: keyof typeof MEASURES
  readonly location: NamedRecord
  readonly providerUuid: string
  /** The encounters up to this event count as read, if it is given. */
  readonly lastEncounterEvent?: string
  readonly patients: readonly string[]
  /** What is to be on the device too. */
  readonly pastEncounters: readonly string[]
  /** In so many portions the events come. */
  readonly rounds: number
  /** Finds one of the first patients. */
  readonly searchText: string
}

type Services = PageServices & RuntimeServices & StoreServices & SyncServices

/** Somebody who looks for a patient while the download runs asks again after so many milliseconds. */
const BETWEEN_SEARCHES = 200

const { services } = createPage<Services>(pageServices, runtimeServices, storeServices, syncServices, deviceStrategies)
const { constants, offlineService } = services
const store = () => storeOf(services)

/** Leaves the device as a first login does. */
async function logIn({ measures, location, providerUuid, lastEncounterEvent }: Task): Promise<void> {
  if (measures === 'tablet') await bringShell()
  await fetch(`${constants.RESTWS_V1}/session`, { headers: { Authorization: `Basic ${btoa('nurse:Nurse123')}` } })
  offlineService.setAppPlatform(measures === 'tablet' ? 'android' : 'chrome-app')
  offlineService.setItem('LoginInformation', { currentLocation: location })
  offlineService.setItem('userData', { results: [{ username: 'nurse' }] })
  offlineService.setItem('providerData', { results: [{ uuid: providerUuid }] })
  await services.offlineDbInitialization()
  await services.offlineReferenceDataInitialization(true)
  await services.offlineLocationInitialization()
  // Read after the initialization, so that the new marker keeps the filters of the present one and
  // changes just the event to go on from. Without a given event, as in the measurement of all
  // records, the marker stays as it is.
  const marker = await store().getMarker('encounter')
  if (lastEncounterEvent) await store().insertMarker('encounter', lastEncounterEvent, marker?.filters ?? [])
}

async function seconds(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return (performance.now() - start) / 1000
}

async function searchUntilFound(q: string): Promise<void> {
  // The pause follows a search without a result, so the time found can be late by up to one pause.
  // If searches took no time, a patient who can be found from 1.05 s on would be found at 1.2 s.
  // The loop has no limit of its own.
  while (!(await services.offlineSearchDbService.search({ q })).data.pageOfResults.some(({ uuid }) => uuid)) {
    await new Promise(resolve => setTimeout(resolve, BETWEEN_SEARCHES))
  }
}

async function expectStored(uuids: readonly string[], find: (uuid: string) => Promise<unknown>): Promise<void> {
  // A lookup that answers nothing counts as missing, while one that throws fails the whole check.
  // An empty list passes.
  const missing = (await Promise.all(uuids.map(find))).filter(record => !record).length
  if (missing) throw new Error(`${missing} of ${uuids.length} records were not stored`)
}

async function measureFilling({ patients, pastEncounters }: Task): Promise<number> {
  const time = await seconds(() => services.offlinePull(true))
  // The clock has stopped by now, so these lookups don't add to the time. They make sure that a
  // quick but incomplete download gives no figure.
  await expectStored(patients, uuid => store().getPatientByUuid(uuid))
  await expectStored(pastEncounters, uuid => store().getEncounterByEncounterUuid(uuid))
  return time
}

async function measurePatients(task: Task) {
  // Both clocks start together, so the search competes with the running download, and firstFound
  // counts from the start of the download.
  const [patients, firstFound] = await Promise.all([
    measureFilling(task),
    seconds(() => searchUntilFound(task.searchText)),
  ])
  return { patients, firstFound, ...(await measureEvents(task)) }
}

async function measureTablet(task: Task) {
  const patients = await measureFilling(task)
  const { filters } = (await store().getMarker('patient')) ?? {}
  // Reading the stored data back is left out of the time; the bare figure covers just the storing.
  const stored = await readStored(constants.RESTWS_V1, filters ?? [])
  return { patients, bare: await seconds(() => storeBare(stored)) }
}

/** Where the next download of events begins. */
function feeds(): Promise<Feed[]> {
  const addresses = {
    patient: constants.eventLogServicePatientUrl,
    encounter: constants.eventLogServiceEncounterUrl,
    'offline-concepts': constants.eventLogServiceConceptUrl,
    addressHierarchy: constants.addressEventLogServiceUrl,
    parentAddressHierarchy: constants.addressEventLogServiceUrl,
    forms: constants.eventLogServiceFormUrl,
  }
  // Both address categories read the same log, but each goes on from its own marker.
  const feedOf = async ([category, url]: [string, string]) => {
    const marker = await store().getMarker(category)
    return { url, filters: marker?.filters ?? [], last: marker?.lastReadEventUuid ?? '' }
  }
  return Promise.all(Object.entries(addresses).map(feedOf))
}

/** How long it took, and what the server was asked meanwhile. */
async function watched(work: () => Promise<unknown>) {
  await fetch('/sandbox/requests', { method: 'DELETE' })
  const time = await seconds(work)
  const requests = await get<{ path: string; query: object }[]>('/sandbox/requests')
  // Requests run side by side and arrive in varying order. Sorting makes two runs comparable, and
  // a request sent twice still counts twice.
  return { time, requests: String(requests.map(({ path, query }) => path + JSON.stringify(query)).sort()) }
}

const download = () => services.offlineSyncService.sync(false)

/** The same new events, read by the app and by the bare page. */
async function measureRound(isAppFirst: boolean) {
  // Has to be read before either download: the app's own moves the markers on, and a bare page
  // that comes second would then miss the new events.
  const start = await feeds()
  const readAll = () => Promise.all(start.map(readBare))
  // Made after the starting points are read and before both runs, so that both find the same new
  // encounters. With 5000 events in 10 rounds these are 500.
  const encounters = await get<string[]>('/bench/encounters')
  const first = await watched(isAppFirst ? download : readAll)
  const second = await watched(isAppFirst ? readAll : download)
  if (first.requests !== second.requests) throw new Error('The app and the bare page did not send the same requests')
  await expectStored(encounters, uuid => store().getEncounterByEncounterUuid(uuid))
  return isAppFirst ? { events: first.time, bare: second.time } : { events: second.time, bare: first.time }
}

/** App and bare page take turns, so that whatever else the machine does slows both alike. */
async function measureEvents({ rounds }: Task) {
  // Not timed. It takes in what the logs still hold, so that the first round starts level with the
  // others.
  await download()
  const sum = { events: 0, bare: 0 }
  for (let round = 0; round < rounds; round++) {
    // Even rounds begin with the app, odd ones with the bare page: with 10 rounds, each goes first
    // 5 times.
    const { events, bare } = await measureRound(round % 2 === 0)
    sum.events += events
    sum.bare += bare
  }
  return sum
}

/**
 * The keys are the names that a task may give, and the types Task and Figures follow from this
 * object.
 */
const MEASURES = {
  all: async (task: Task) => ({ all: await measureFilling(task) }),
  patients: measurePatients,
  tablet: measureTablet,
}

/** What each of them answers, all in seconds. */
export type Figures = { readonly [Name in keyof typeof MEASURES]: Awaited<ReturnType<(typeof MEASURES)[Name]>> }

async function measure() {
  const task = await get<Task>('/bench/task')
  await logIn(task)
  return MEASURES[task.measures](task)
}

// A failure at any step becomes an answer too, so the waiting side hears of it at once instead of
// running into its time limit.
void measure()
  .catch(failure => ({ failure: String(failure) }))
  .then(figures => fetch('/bench/figures', { method: 'POST', body: JSON.stringify(figures) }))
