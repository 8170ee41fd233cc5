/*
 * Runs a device's downloads against a sandbox server in the same process and checks what the
 * device's store holds afterwards. `prepare` puts a new server, device and page into the shared
 * variables, and `fill` adds a first and a later download. A test then changes records at the
 * hospital or on the device, adds faults that replace or cut answers, pulls, and reads the store.
 * Both helpers end by clearing the journal, so that it tells just what the test itself made the
 * device ask. Faults for the same request are used up in the order in which they were added.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createServer, type SandboxServer } from '../../../../../sandbox/server'
import type { Account } from '../../../../../sandbox/server/hospital/accounts'
import { conceptUuid } from '../../../../../sandbox/server/hospital/dictionary'
import { aDevice, DATABASE, type DevicePage, platforms, type TestDevice } from '../../../../../tests/device/testDevice'
import type { EncounterTransaction, VisitRecord } from '../../../records/encounter'
import type { PatientRecord } from '../../../records/patient'
import { anEncounter, anObservation } from '../../../records/testRecords'
import { storeOf } from '../../store/storeOf'

/**
 * At five patients to a file this makes enough files for a download to break off in the middle:
 * one test lets three through and cuts the next.
 */
const PATIENTS = 40
/**
 * The list of file names has an address of its own, `patientfiles`, so a test can fault the list
 * and the files independently.
 */
const FILE = 'GET *vellico/patient'

let server: SandboxServer
let device: TestDevice
let page: DevicePage

/** A device on which a nurse has logged in and which knows what to download. */
async function prepare(platform: (typeof platforms)[number]) {
  server = createServer({ patients: PATIENTS, patientsPerFile: 5 })
  device = await aDevice({ platform, server })
  await device.logIn('nurse')
  page = device.openPage()
  // The order counts: the login settles the location, and the location step then finds out what is
  // to be downloaded for it. Tests that log in at a second location therefore repeat that step
  // before they pull.
  await page.offlineReferenceDataInitialization(true)
  await page.offlineLocationInitialization()
  server.journal.clear()
}

/** The same device once it has everything. */
async function fill() {
  // The first run is the initial download and the second an ordinary one, which takes up what the
  // log still holds. A test's own pull then finds just the changes that the test has made.
  await page.offlinePull(true)
  await page.offlinePull()
  server.journal.clear()
}

// Some tests spy on the global `setTimeout`, which would otherwise stay replaced for the tests
// that follow.
afterEach(() => vi.restoreAllMocks())

/**
 * Reads the server's record at the moment of the call. After a change or a push it gives the new
 * state, so a test that needs the old one has to take it beforehand.
 */
const patientAt = (number: number) =>
  server.hospital.patients.find(server.hospital.population.uuidAt(number)) as PatientRecord
/**
 * The cast hides that a patient may have no encounter. Where a test goes through the whole
 * population, it has to allow for undefined.
 */
const encounterOf = (number: number) => server.hospital.encounters.of(patientAt(number).uuid)[0] as EncounterTransaction
const stored = async (number: number) => (await device.store.getPatientByUuid(patientAt(number).uuid))?.patient
const storedName = async (number: number) => (await stored(number))?.person.names?.[0]?.givenName
const storedEncounter = async (number: number) =>
  (await device.store.getEncounterByEncounterUuid(encounterOf(number).encounterUuid))?.encounter
/**
 * Asks for each of the population by uuid, and whoever is not on the device gives undefined and
 * drops out. A patient removed after being voided lowers the number, and one with a uuid of a
 * test's own making is not counted.
 */
const storedPatients = async () =>
  (await Promise.all(Array.from({ length: PATIENTS }, (_, number) => stored(number)))).filter(Boolean).length
/**
 * Compares the end of the path, and the query is kept apart from it. So `vellico/patient` finds
 * the files, whatever their names, but not the list at `vellico/patientfiles`.
 */
const asked = (pathEnd: string) => server.journal.requests.filter(({ path }) => path.endsWith(pathEnd))
const askedFiles = () => asked('vellico/patient').flatMap(({ query }) => query.filename ?? [])
/**
 * The names are kept for each database under one key, so that a window opened later can read which
 * files are done.
 */
const loadedFiles = () => page.offlineService.getItem<Record<string, string[]>>('synced')?.[DATABASE] ?? []

/**
 * Leaves one name: the first, with its given name replaced. Further names of the patient are
 * dropped.
 */
const named = (patient: PatientRecord, givenName: string) => ({
  ...patient,
  person: { ...patient.person, names: [{ ...patient.person.names?.[0], givenName }] },
})
const renameAtServer = (number: number, name: string) => server.hospital.changePatient(named(patientAt(number), name))

/**
 * Does what a window does when somebody edits a patient: the event and the changed record are
 * saved together. The window is a parameter so that a test can edit in one while another
 * downloads.
 */
function renameOnDevice(window: DevicePage, number: number, name: string) {
  const { uuid } = patientAt(number)
  const event = {
    url: `${window.constants.RESTWS_V1}/zanvikcore/patientprofile/${uuid}`,
    patientUuid: uuid,
    dbName: DATABASE,
  }
  // The patient is read inside the callback, so the new name is put on what the store holds when
  // the saving takes place, not on what it held when the call was made.
  return window.eventQueue.saveAndQueue(event, async () =>
    device.store.createPatient({
      patient: named((await stored(number)) as PatientRecord, name),
      edited: ['givenName'],
    }),
  )
}

describe.each(platforms)('the first download on %s', platform => {
  beforeEach(() => prepare(platform))

  it('fills the device from patient files and the event log, and counts what it has stored', async () => {
    await page.offlinePull(true)
    // The empty list is half of the point: all forty patients are there although none was asked
    // for one by one, so they came in files.
    expect([
      await storedPatients(),
      server.journal.requests.filter(({ path }) => path.includes('/v1/patient/')),
    ]).toEqual([PATIENTS, []])
    const { store } = device
    expect(await storedEncounter(0)).toEqual(encounterOf(0))
    expect(await store.getVisitByUuid(encounterOf(0).visitUuid ?? '')).toBeDefined()
    expect(await store.getLabOrderResultsForPatient(patientAt(0).uuid)).toMatchObject({
      results: { results: expect.arrayContaining([expect.anything()]) },
    })
    expect(await store.getConceptByName('Vitals')).toBeDefined()
    expect((await store.getAllForms()).map(({ name }) => name)).toContain('Triage')
    const village = server.hospital.population.villageAt(0)
    const { data: places } = await store.searchAddress({
      addressField: 'cityVillage',
      searchString: village.name,
      limit: 1,
    })
    // The parent of the parent must be there too: a village is of use in an address only with the
    // places above it.
    expect(places).toMatchObject([{ uuid: village.uuid, parent: { parent: { name: expect.any(String) } } }])

    // The progress must come out even. A patient counted twice, or expected and never reported as
    // saved, would leave the two totals apart or something pending.
    const { savedEvents, totalEvents, categories } = page.initSyncInfo
    expect([savedEvents, categories.patient]).toEqual([
      totalEvents,
      { savedEventsCount: PATIENTS, pendingEventsCount: 0 },
    ])
    expect(page.offlineService.getItem('syncOutcome')).toMatchObject({ result: 'succeeded' })
  })

  it('is taken up after a break with the files that are missing', async () => {
    // A fault with nothing but a number of times leaves the answers as they are and is merely used
    // up. The first three files thus arrive and the fourth request meets the cut, which gives the
    // three loaded files expected below.
    server.faults.add({ request: FILE, times: 3 })
    server.faults.add({ request: FILE, cut: true })
    await expect(page.offlinePull(true)).rejects.toMatchObject({ status: -1 })
    const loaded = loadedFiles()
    // The marker gets no place while files are missing. With a place, the next run would go on in
    // the event log and never fetch the rest of the files.
    expect([loaded.length, (await device.store.getMarker('patient'))?.lastReadEventUuid]).toEqual([3, null])
    expect([page.offlineService.getItem('syncOutcome'), page.offlineService.getItem('lastSyncTime')]).toMatchObject([
      { result: 'offline' },
      null,
    ])

    server.faults.clear()
    server.journal.clear()
    // A new window has nothing in its memory, so whatever spares it the loaded files must come
    // from what the device has stored.
    await device.openPage().offlinePull(true)
    // One of each filter, to see whether the files are still the same.
    const askedAgain = askedFiles().filter(name => loaded.includes(name))
    // Of the files loaded before the break, just the first of each filter is read a second time.
    expect([await storedPatients(), new Set(askedAgain)]).toEqual([
      PATIENTS,
      new Set(loaded.filter(name => name.endsWith('-1.json'))),
    ])
  })
})

describe('the first download', () => {
  beforeEach(() => prepare('chrome-app'))

  // The pull is tried twice because a later download goes on behind an object that fails again. A
  // first download must not: if its second try passed over the encounters, the device would count
  // as complete without them.
  it.each([403, 500])('is not complete while the server answers every encounter with %s', async status => {
    const mend = server.faults.add({ request: 'GET *zanvikencounter/*', status })
    for (const _ of ['first try', 'second try']) await expect(page.offlinePull(true)).rejects.toMatchObject({ status })
    expect(await storedEncounter(0)).toBeUndefined()
    mend()
    await device.openPage().offlinePull(true)
    expect(await storedEncounter(0)).toEqual(encounterOf(0))
  })

  it('reads no file once the marker has its place, and only the last ones when just that place is missing', async () => {
    await page.offlinePull(true)
    const marker = await device.store.getMarker('patient')
    server.journal.clear()
    await page.offlinePull(true)
    expect(askedFiles()).toEqual([])

    // Puts the marker back to no place while the list of loaded files stays. The device then lacks
    // only the event at which the files end, and one file for each filter is enough to learn it.
    await device.store.insertMarker('patient', null, marker?.filters ?? [])
    await page.offlinePull(true)
    expect(askedFiles()).toHaveLength(marker?.filters?.length ?? 0)
    expect(await device.store.getMarker('patient')).toMatchObject({ lastReadEventUuid: marker?.lastReadEventUuid })
  })

  it.each([true, false])(
    'begins again when the server has prepared all files anew meanwhile (interrupted: %s)',
    async isCut => {
      const { faults, hospital } = server
      await device.store.insertMarker('patient', null, [hospital.patients.areaOf(patientAt(5)) ?? ''])
      // Leaves patients as the one category to download, so that the answers prepared here are not
      // mixed with requests for others.
      page.offlineService.setItem('eventLogCategories', ['patient'])
      faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: ['1.json', '2.json'] })
      // Makes a file out of the state at the moment of the call: whoever is not voided now, and
      // the last event in the log now. Called before and after the changes below, it gives an old
      // and a new edition of the same file.
      const prepareFile = () => {
        const patients = Array.from({ length: PATIENTS }, (_, number) => patientAt(number)).filter(each => !each.voided)
        const lastReadEventUuid = hospital.log.after('patient', undefined, []).events.at(-1)?.uuid
        return { request: FILE, status: 200, body: { patients, lastReadEventUuid } }
      }
      // The old edition is handed out once. The request after it is either cut or gets an answer
      // from the new edition, whose end lies further on in the log. That difference is what tells
      // the device that its first file is out of date and must be read again.
      faults.add({ ...prepareFile(), times: 1 })
      if (isCut) {
        const mend = faults.add({ request: FILE, cut: true })
        await expect(page.offlineSyncService.sync(true)).rejects.toMatchObject({ status: -1 })
        mend()
      }
      renameAtServer(3, 'Sunita')
      // Patient 5 has come with the old edition and is missing from the new one. A file can't say
      // that somebody is gone, so the patient stays until the event log is read.
      hospital.changePatient({ ...patientAt(5), voided: true })
      const anew = prepareFile()
      // The second file, and what the first one holds now.
      faults.add({ ...anew, times: 1, body: { ...anew.body, patients: [] } })
      faults.add(anew)
      await page.offlineSyncService.sync(true)
      expect([await storedName(3), loadedFiles()]).toEqual(['Sunita', ['1.json', '2.json']])
      // Only the event log tells of whom the new files no longer name.
      await page.offlineSyncService.sync(false)
      expect(await stored(5)).toBeUndefined()
    },
  )

  // The first run stores 1.json with patient 0 and breaks off at 2.json. Then the server names
  // 1.json alone, which now holds both patients and ends at `new` instead of `old`. Going by the
  // name, the device would take it as loaded and miss patient 1.
  it('misses nobody when the patients of two files stand in one after a break', async () => {
    const { faults } = server
    await device.store.insertMarker('patient', null, ['all'])
    page.offlineService.setItem('eventLogCategories', ['patient'])
    faults.add({ request: FILE, times: 1, status: 200, body: { patients: [patientAt(0)], lastReadEventUuid: 'old' } })
    faults.add({ request: FILE, cut: true })
    const names = ['1.json', '2.json']
    faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: names })
    await expect(page.offlineSyncService.sync(true)).rejects.toMatchObject({ status: -1 })

    faults.clear()
    const patients = [patientAt(0), patientAt(1)]
    faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: names.slice(0, 1) })
    faults.add({ request: FILE, status: 200, body: { patients, lastReadEventUuid: 'new' } })
    await page.offlineSyncService.sync(true)
    expect(await storedPatients()).toBe(patients.length)
  })

  // The first list names one file and later ones name two. Answers to file requests are given out
  // in order, and patient 1 is in the third, so the device has to look at the list again and read
  // on instead of stopping after the file it was first told of.
  it('misses nobody when the server prepares one more file than it has just named', async () => {
    const { faults } = server
    await device.store.insertMarker('patient', null, ['all'])
    page.offlineService.setItem('eventLogCategories', ['patient'])
    faults.add({ request: 'GET *vellico/patientfiles', times: 1, status: 200, body: ['1.json'] })
    faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: ['1.json', '2.json'] })
    const file = (number: number) => ({ patients: [patientAt(number)], lastReadEventUuid: 'new' })
    for (const number of [0, 0, 1, 0]) faults.add({ request: FILE, times: 1, status: 200, body: file(number) })
    await page.offlineSyncService.sync(true)
    expect(await storedPatients()).toBe(2)
  })

  // Each of six answers ends at another event, so two files never agree. Reading again until they
  // do would go on as long as the server changes them; the run has to give up and keep `event 0`,
  // the earliest end. A later place could pass over changes that the first file lacks.
  it('ends where its oldest file does at a server that prepares its files anew all the time', async () => {
    await device.store.insertMarker('patient', null, ['all'])
    page.offlineService.setItem('eventLogCategories', ['patient'])
    server.faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: ['1.json', '2.json'] })
    const ends = Array.from({ length: 6 }, (_, place) => `event ${place}`)
    for (const lastReadEventUuid of ends)
      server.faults.add({ request: FILE, times: 1, status: 200, body: { patients: [], lastReadEventUuid } })
    await page.offlineSyncService.sync(true)
    expect(await device.store.getMarker('patient')).toMatchObject({ lastReadEventUuid: ends[0] })
  })

  // One marker serves several filters whose files may differ in age. Here the extra filter brings
  // a file that ends at the first event of the log, while the others are up to date. The marker
  // must take the earliest end, or changes between the two would never be read for that filter.
  it('leaves the marker where the oldest files end, so that no later change is passed', async () => {
    const { hospital, faults } = server
    const { filters = [] } = (await device.store.getMarker('patient')) ?? {}
    await device.store.insertMarker('patient', null, ['long ago', ...(filters ?? [])])
    const lastReadEventUuid = hospital.log.uuidAt('patient', 0)
    faults.add({ request: 'GET *vellico/patientfiles', times: 1, status: 200, body: ['old.json'] })
    faults.add({ request: FILE, times: 1, status: 200, body: { patients: [], lastReadEventUuid } })
    await page.offlinePull(true)
    expect(await device.store.getMarker('patient')).toMatchObject({ lastReadEventUuid })
  })

  // The device has to tell which of two ends comes first, and the number of events behind each is
  // no help while the log grows. Here two follow `older`, but three follow `newer`, because it is
  // asked about later. What proves the order is that `newer` itself is among the events after
  // `older`.
  it('finds out which files are the oldest while the log grows', async () => {
    const { faults } = server
    await device.store.insertMarker('patient', null, ['north', 'south'])
    page.offlineService.setItem('eventLogCategories', ['patient'])
    const after = { older: ['newer', 'next'], newer: ['next', 'since then', 'just now'] }
    // Uses up the first two questions to the log, so that the lists of events prepared in the loop
    // answer the ones after them.
    faults.add({ request: 'GET *events/patient', times: 2, status: 200, body: { events: [] } })
    for (const [lastReadEventUuid, uuids] of Object.entries(after)) {
      faults.add({ request: 'GET *vellico/patientfiles', times: 1, status: 200, body: [`${lastReadEventUuid}.json`] })
      faults.add({ request: FILE, times: 1, status: 200, body: { patients: [], lastReadEventUuid } })
      const events = uuids.map(uuid => ({ uuid, category: 'patient' }))
      const body = { events, pendingEventsCount: events.length }
      faults.add({ request: 'GET *events/patient', times: 1, status: 200, body })
    }
    await page.offlineSyncService.sync(true)
    expect(await device.store.getMarker('patient')).toMatchObject({ lastReadEventUuid: 'older' })
  })

  // The file is older than two changes: patient 5 has been voided, and patient 9 has moved to the
  // area by getting the address of 5. The same run must read the log behind the file, which
  // removes the one and brings the other.
  it('ends with what has happened since the files were prepared', async () => {
    const { hospital, faults } = server
    const area = hospital.patients.areaOf(patientAt(5)) ?? ''
    await device.store.insertMarker('patient', null, [area])
    page.offlineService.setItem('eventLogCategories', ['patient'])
    const lastReadEventUuid = hospital.log.after('patient', undefined, []).events.at(-1)?.uuid
    // Taken before the changes, so the file still names patient 5 as somebody to store.
    const patients = [patientAt(5), patientAt(6)]
    faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: ['1.json'] })
    faults.add({ request: FILE, status: 200, body: { patients, lastReadEventUuid } })
    hospital.changePatient({ ...patientAt(5), voided: true })
    const { addresses } = patientAt(5).person
    hospital.changePatient({ ...patientAt(9), person: { ...patientAt(9).person, addresses } })
    await page.offlineSyncService.sync(true)
    // Encounters are no category of this run, so those of patient 9 can't have come through their
    // own log. They have to be fetched because the patient is new to the device.
    const records = await device.store.getEncountersByPatientUuid(patientAt(9).uuid)
    expect([await stored(5), Boolean(await stored(6)), Boolean(await stored(9)), records.length]).toEqual([
      undefined,
      true,
      true,
      hospital.encounters.of(patientAt(9).uuid).length,
    ])
  })

  // Without files, patients are fetched one by one in the order of the log. The cut at patient 30
  // leaves numbers 0 to 29 stored, which is thirty, and the next window must ask for the other ten
  // alone. That works only if the place in the log is saved on the way and not just at the end.
  it('goes on where it was cut short when no files are prepared', async () => {
    const { faults } = server
    faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: [] })
    const mend = faults.add({ request: `GET *patient/${patientAt(30).uuid}`, cut: true })
    await expect(page.offlinePull(true)).rejects.toMatchObject({ status: -1 })
    mend()
    const first = await storedPatients()
    server.journal.clear()
    await device.openPage().offlinePull(true)
    const askedAgain = server.journal.requests.filter(({ path }) => path.includes('/v1/patient/'))
    expect([first, askedAgain.length, await storedPatients()]).toEqual([30, PATIENTS - 30, PATIENTS])
  })

  // Both files end at events that the server's log doesn't contain, so neither can serve as a
  // place to go on from. The device must still get everybody and end at a real event: number 39,
  // counted from zero, the last of the forty patients.
  it('ends well with files that are newer than the backup from which the server was restored', async () => {
    for (const name of ['one', 'other']) {
      server.faults.add({ request: 'GET *vellico/patientfiles', times: 1, status: 200, body: [`${name}.json`] })
      const body = { patients: [], lastReadEventUuid: `${name} since the backup` }
      server.faults.add({ request: FILE, times: 1, status: 200, body })
    }
    await page.offlinePull(true)
    await page.offlinePull()
    expect([await storedPatients(), (await device.store.getMarker('patient'))?.lastReadEventUuid]).toEqual([
      PATIENTS,
      server.hospital.log.uuidAt('patient', PATIENTS - 1),
    ])
  })

  // With one time, the first list asked for is empty and the other filters have their files; with
  // undefined, no filter has any. Patients from files and from the log must add up to forty in
  // both cases, with nobody counted twice.
  it.each([1, undefined])(
    'takes from the event log the patients for whom no file is prepared (filters: %s)',
    async times => {
      server.faults.add({ request: 'GET *vellico/patientfiles', times, status: 200, body: [] })
      await page.offlinePull(true)
      expect([await storedPatients(), page.initSyncInfo.categories.patient]).toEqual([
        PATIENTS,
        { savedEventsCount: PATIENTS, pendingEventsCount: 0 },
      ])
      expect((await device.store.getMarker('patient'))?.lastReadEventUuid).toEqual(expect.any(String))
    },
  )

  // The filter `earlier` belongs to the marker but not to the present login location. There is one
  // place for all filters of a marker, so leaving one out of the question would move that place
  // past its changes unseen.
  it('asks for the encounters of every login location, because the marker passes them all', async () => {
    const filters = ['earlier', ...(page.offlineService.getItem<string[]>('initSyncFilter') ?? [])]
    await device.store.insertMarker('encounter', null, filters)
    await page.offlinePull(true)
    expect(new Set(asked('events/encounter').flatMap(({ query }) => query.filterBy))).toEqual(new Set(filters))
    expect(await device.store.getMarker('encounter')).toMatchObject({ lastReadEventUuid: expect.any(String), filters })
  })

  // The database is first filled for a smaller area, as the check of fewer than forty confirms.
  // The place reached there says nothing about patients outside that area, so going on from it at
  // the second location would leave them out.
  it('for a second login location of a database brings everything that did not concern the first', async () => {
    device = await aDevice({ server })
    await device.setUp('nurse', 'Village Clinic')
    const atFirst = await storedPatients()
    page = await device.logIn('nurse')
    await page.offlineLocationInitialization()
    await page.offlinePull(true)
    expect([atFirst < PATIENTS, await storedPatients(), await storedEncounter(0)]).toEqual([
      true,
      PATIENTS,
      encounterOf(0),
    ])
  })

  it('for a second login location of a database passes over no change at the first', async () => {
    await fill()
    const { encounters, population } = server.hospital
    const inVillage = Array.from({ length: PATIENTS }, (_, number) => number).find(
      number => population.villageAt(number).parent?.name === 'Kafalpani' && encounters.of(patientAt(number).uuid)[0],
    )
    // The encounter of patient 0 changes first and the one in the second location's area after it.
    // Reading the log for the new area alone would carry the marker past the earlier change, which
    // concerns just the first location.
    for (const { encounterUuid } of [encounterOf(0), encounterOf(inVillage ?? 0)])
      server.hospital.amend(
        encounter => encounter.encounterUuid === encounterUuid,
        encounter => ({ ...encounter, locationName: 'Changed' }),
      )
    page = await device.logIn('nurse', undefined, 'Village Clinic')
    await page.offlineLocationInitialization()
    await page.offlinePull(true)
    await page.offlinePull()
    // The name of the village is checked along with the result because the test proves something
    // only while patient 0 lives outside the second location's area.
    expect([population.villageAt(0).name, (await storedEncounter(0))?.locationName]).toEqual(['Rampur', 'Changed'])
  })

  // The files name nobody and end at the event of the deletion, so neither they nor the log behind
  // them tell of it. The device can learn it only by reading on from the place that it had reached
  // at the first location.
  it('for a second login location of a database finds out who was deleted while the device lay idle', async () => {
    device = await aDevice({ server })
    await device.setUp('nurse', 'Village Clinic')
    const known = await Promise.all(Array.from({ length: PATIENTS }, (_, number) => stored(number)))
    const deleted = known.findIndex(Boolean)
    const { hospital } = server
    hospital.changePatient({ ...patientAt(deleted), voided: true })
    // All files were prepared after that.
    const lastReadEventUuid = hospital.log.uuidAt('patient', PATIENTS)
    server.faults.add({ request: FILE, status: 200, body: { patients: [], lastReadEventUuid } })
    page = await device.logIn('nurse')
    await page.offlineLocationInitialization()
    await page.offlinePull(true)
    await page.offlinePull()
    expect(await stored(deleted)).toBeUndefined()
  })

  // Each row gives the logins in their order and whether the location lies in an area. One without
  // an area gets empty lists of filters, which must mean everybody and not nobody, and this must
  // hold whichever login comes first.
  it.each([
    ['alone', [false]],
    ['before one that does', [false, true]],
    ['after one that does', [true, false]],
  ])('has everybody for a login location that lies in no area, %s', async (_, logins) => {
    const categories = [
      'patient',
      'encounter',
      'addressHierarchy',
      'parentAddressHierarchy',
      'offline-concepts',
      'forms',
    ]
    const body = Object.fromEntries(categories.map(category => [category, []]))
    device = await aDevice({ server })
    for (const hasArea of logins) {
      if (!hasArea) server.faults.add({ request: 'GET */filter/markers/*', times: 1, status: 200, body })
      page = await device.logIn('nurse', undefined, 'Village Clinic')
      await page.offlineLocationInitialization()
      await page.offlinePull(true)
    }
    const atFirst = await storedPatients()
    // Patient 0 lives outside the clinic's area, so this change arrives only if later downloads,
    // too, keep asking for everybody.
    renameAtServer(0, 'Changed')
    await page.offlinePull()
    expect([server.hospital.population.villageAt(0).name, atFirst, await storedName(0)]).toEqual([
      'Rampur',
      PATIENTS,
      'Changed',
    ])
  })

  // Two patients claim the same identifier, and the store takes one of them. The first download
  // ends all the same, with 39 patients and an entry in the error log, whereas a later download in
  // the same position fails.
  it('ends well in spite of a patient whom the store refuses, and logs it', async () => {
    server.hospital.patients.write({ ...patientAt(2), identifiers: patientAt(1).identifiers })
    await page.offlinePull(true)
    expect([await storedPatients(), await device.store.getAllLogs()]).toMatchObject([
      PATIENTS - 1,
      [{ stackTrace: expect.stringContaining('already in use') }],
    ])
  })
})

describe.each(platforms)('later downloads on %s', platform => {
  beforeEach(async () => {
    await prepare(platform)
    await fill()
  })

  it('read only what has changed, and a shared encounter at the own server', async () => {
    renameAtServer(3, 'Sunita')
    const shared = { ...encounterOf(0), locationName: 'District hospital' }
    server.hospital.encounters.write(shared)
    // The event names an address at another server. The device must take the uuid out of it and
    // ask its own server, where the changed encounter was written just before.
    server.hospital.log.append('encounter', {
      category: 'SHREncounter',
      object: `https://elsewhere.test/encounters/${shared.encounterUuid}`,
    })
    await page.offlinePull()
    expect([await storedName(3), await storedEncounter(0), page.initSyncInfo.savedEvents]).toEqual([
      'Sunita',
      shared,
      2,
    ])
  })

  // The patient is saved here with a relative and then comes back from the server without one. The
  // server's copy replaces the record but must leave the relationships in the store, because they
  // could not be had again.
  it('keep the relatives, whom no server knows, of a patient registered in another window', async () => {
    const { store } = device
    const known = (await stored(0)) as PatientRecord
    // Gives the patient a uuid that the device doesn't have yet. The identifiers are new as well,
    // since the store refuses one that is already in use.
    const uuid = known.uuid.replace(/^.{8}/, '00000000')
    const identifiers = known.identifiers?.map(one => ({ ...one, identifier: 'NEW-1', primaryIdentifier: 'NEW-1' }))
    const relationships = [{ personB: { display: 'Sunita' } }]
    await store.createPatient({ patient: { ...known, uuid, identifiers }, relationships })
    server.hospital.changePatient({ ...patientAt(0), uuid, identifiers })
    await page.offlinePull()
    expect(await store.getPatientByUuid(uuid)).toMatchObject({ relationships })
  })

  // The three patients change in the order 1, 2, 3 and the second can't be read. So 1 is stored, 3
  // is not reached and the marker stays before 2. Encounters are a category of their own and go
  // on.
  it('stop a category at an object that cannot be read, let the others go on, and begin there again', async () => {
    for (const number of [1, 2, 3]) renameAtServer(number, `Name ${number}`)
    const changed = (encounter: EncounterTransaction) => ({ ...encounter, locationName: 'Changed' })
    server.hospital.amend(({ encounterUuid }) => encounterUuid === encounterOf(0).encounterUuid, changed)
    server.faults.add({ request: `GET *patient/${patientAt(2).uuid}`, status: 500 })
    const stages = vi.fn()
    page.pageEvents.on('schedulerStage', stages)
    await expect(page.offlinePull()).rejects.toMatchObject({ status: 500 })
    expect(stages.mock.calls).toEqual([[null, true]])
    expect([await storedName(1), await storedEncounter(0)]).toMatchObject(['Name 1', { locationName: 'Changed' }])
    expect(await storedName(3)).not.toBe('Name 3')
    expect([await device.store.getAllLogs(), await page.eventQueue.getCount()]).toMatchObject([
      [{ responseStatus: 500 }],
      1,
    ])

    server.faults.clear()
    await page.offlinePull()
    expect([await storedName(2), await storedName(3)]).toEqual(['Name 2', 'Name 3'])
  })

  // The first run stops at patient 2. The second fails there again, so it puts 2 off and goes on;
  // patient 3, which fails for the first time, is put off at once without another stop, and 4 is
  // stored. The runs still end in an error that names 2, so that nobody takes the device for
  // complete.
  it.each([500, 403])(
    'go on behind an object that the server answers with %s again, tell of it at each run, and take it when they can',
    async status => {
      for (const number of [1, 2, 3, 4]) renameAtServer(number, `Name ${number}`)
      const failOver = (number: number) =>
        server.faults.add({ request: `GET *patient/${patientAt(number).uuid}`, status })
      failOver(2)
      await expect(page.offlinePull()).rejects.toMatchObject({ status })
      // One after another would hold up for hours what came after them all.
      failOver(3)
      for (const _ of ['again', 'and again']) await expect(page.offlinePull()).rejects.toThrow(patientAt(2).uuid)
      expect([await storedName(2), await storedName(4)]).toEqual([expect.not.stringMatching('Name 2'), 'Name 4'])
      server.faults.clear()
      await page.offlinePull()
      expect([await storedName(2), await storedName(3)]).toEqual(['Name 2', 'Name 3'])
    },
  )

  // Each category asks the log from a place that the server doesn't know and is answered with 400,
  // which is logged once for each. The device then reads that log from its beginning.
  it('begin the log anew at a server that was restored from a backup and no longer knows their place in it', async () => {
    const categories = page.offlineService.getItem<string[]>('eventLogCategories') ?? []
    for (const category of categories)
      await device.store.insertMarker(
        category,
        'since the backup',
        (await device.store.getMarker(category))?.filters ?? [],
      )
    // Reading the log from the start brings up patients whom the device has long had. A change
    // that is not sent yet must survive that as it does an ordinary download, while patient 3,
    // without one, is overwritten.
    await renameOnDevice(page, 2, 'Edited here')
    for (const number of [2, 3]) renameAtServer(number, 'Edited there')
    await page.offlinePull()
    expect([await storedName(2), await storedName(3)]).toEqual(['Edited here', 'Edited there'])
    expect((await device.store.getAllLogs()).map(({ responseStatus }) => responseStatus)).toEqual(
      categories.map(() => 400),
    )
    // The new place must have been saved: one successful question is expected now, not another
    // refusal and a new beginning.
    server.journal.clear()
    await page.offlinePull()
    expect(asked('events/patient')).toMatchObject([{ status: 200 }])
  })

  // Two databases share one store object, and a login can switch it while a download begins. The
  // second database is brought past the change to Sunita, which the first has not read yet. If the
  // run mixed the place of one with the records of the other, that change would be lost to the
  // first.
  it('pass over no change when somebody logs in at another place while one begins', async () => {
    const store = storeOf(page)
    const markers = await Promise.all(['patient', 'encounter'].map(name => store.getMarker(name)))
    renameAtServer(3, 'Sunita')
    store.init(await store.initSchema('Ward_db'))
    page.offlineService.setItem('eventLogCategories', ['patient', 'encounter'])
    for (const marker of markers) await store.insertMarker(marker?.markerName ?? '', null, marker?.filters ?? null)
    await page.offlineSyncService.sync(false)

    store.init(DATABASE)
    renameAtServer(4, 'Sarita')
    // Bound before the spy is set, so that the replacement can switch the database and then do the
    // real reading.
    const read = store.getReferenceData.bind(store)
    vi.spyOn(store, 'getReferenceData').mockImplementationOnce(key => {
      store.init('Ward_db')
      return read(key)
    })
    await page.offlineSyncService.sync(false)
    store.init(DATABASE)
    await page.offlineSyncService.sync(false)
    expect([await storedName(3), await storedName(4)]).toEqual(['Sunita', 'Sarita'])
  })

  // The server is asked at two addresses. A 500 at the first leaves open whether the encounter
  // exists; the 404 at the second settles that it doesn't. So the pull succeeds, the encounter
  // behind is stored, the log shows 404 in both cases, and the missing one is put off and asked
  // for again.
  it.each([404, 500])(
    'go on behind an encounter that the server answers with %s and does not have, and ask for it again',
    async status => {
      const [gone, behind] = server.hospital.encounters.of(patientAt(0).uuid).map(({ encounterUuid }) => encounterUuid)
      const placeOf = async (uuid = '') =>
        (await device.store.getEncounterByEncounterUuid(uuid))?.encounter.locationName
      for (const uuid of [gone, behind])
        server.hospital.amend(
          ({ encounterUuid }) => encounterUuid === uuid,
          encounter => ({ ...encounter, locationName: 'Changed' }),
        )
      server.faults.add({ request: `GET *zanvikencounter/${gone}`, status })
      server.faults.add({ request: `GET *v1/encounter/${gone}`, status: 404 })
      await page.offlinePull()
      expect([await placeOf(behind), await device.store.getAllLogs()]).toMatchObject([
        'Changed',
        [{ responseStatus: 404 }],
      ])
      server.faults.clear()
      await page.offlinePull()
      expect([await placeOf(gone), await device.store.getPostponedObjects()]).toEqual(['Changed', []])
    },
  )

  it('catch up, as many at a time as leave room for what a person asks, once the server has its encounters again, and log each of them once', async () => {
    const uuids = Array.from({ length: PATIENTS }, (_, number) => encounterOf(number)?.encounterUuid).filter(Boolean)
    for (const uuid of uuids)
      server.hospital.amend(
        ({ encounterUuid }) => encounterUuid === uuid,
        encounter => ({ ...encounter, locationName: 'Changed' }),
      )
    server.faults.add({ request: 'GET *zanvikencounter/*', status: 404 })
    // Two runs miss the same encounters, yet there must be as many log entries as encounters. If
    // each run logged them anew, there would be twice as many.
    await page.offlinePull()
    await page.offlinePull()
    expect([(await device.store.getPostponedObjects()).length, (await device.store.getAllLogs()).length]).toEqual([
      uuids.length,
      uuids.length,
    ])

    server.faults.clear()
    server.journal.clear()
    // Holds the answers back so that the requests under way at one time can be counted. Seven must
    // be open and no more, although many more encounters wait; the rest follow once the answers
    // are let go.
    const goOn = server.faults.hold('GET *zanvikencounter/*')
    const run = page.offlinePull()
    await vi.waitFor(() =>
      expect(server.journal.requests.filter(({ path }) => path.includes('zanvikencounter/'))).toHaveLength(7),
    )
    goOn()
    await run
    const places = uuids.map(
      async uuid => (await device.store.getEncounterByEncounterUuid(uuid))?.encounter.locationName,
    )
    expect([new Set(await Promise.all(places)), await device.store.getPostponedObjects()]).toEqual([
      new Set(['Changed']),
      [],
    ])
  })

  // An encounter is asked for at each run during its first week, which is 168 hours, and after
  // that once in 24 hours. The hours below lie on both sides of these limits.
  it('ask once a day for an encounter that has been missing for a week, and still take it', async () => {
    const { encounterUuid } = encounterOf(0)
    const changed = (encounter: EncounterTransaction) => ({ ...encounter, locationName: 'Changed' })
    server.hospital.amend(encounter => encounter.encounterUuid === encounterUuid, changed)
    const giveBack = server.faults.add({ request: 'GET *zanvikencounter/*', status: 404 })
    const start = Date.now()
    const timesAskedAt = async (...hours: number[]) => {
      const times: number[] = []
      for (const hour of hours) {
        device.time = new Date(start + hour * 3_600_000)
        server.journal.clear()
        await page.offlinePull()
        times.push(asked(`zanvikencounter/${encounterUuid}`).length)
      }
      return times
    }
    await page.offlinePull()
    expect(await timesAskedAt(1, 2, 160)).toEqual([1, 1, 1])
    // The last question was at hour 160. At 170 the week is over and only ten hours have passed,
    // at 183 it is 23 hours, and at 185 it is 25, so it is asked for then and not again at 186.
    expect(await timesAskedAt(170, 183, 185, 186)).toEqual([0, 0, 1, 0])
    // The clock runs a year ahead, and is set right.
    expect(await timesAskedAt(9000, 190, 191)).toEqual([1, 1, 0])
    giveBack()
    expect([await timesAskedAt(215), (await storedEncounter(0))?.locationName]).toEqual([[1], 'Changed'])
    expect(await device.store.getPostponedObjects()).toEqual([])
  })

  // A card can't be given to a patient while another still holds it, so storing one after the
  // other would fail for any of the first three. They have to be exchanged together, and the one
  // that can't be exchanged must not hold up the others.
  it('find the right patients again after their cards were interchanged, in spite of one whose number is still taken', async () => {
    const numbers = [1, 2, 3, 4, 5].map(number => patientAt(number).identifiers)
    // The first three have each other's now, and the fourth that of the fifth.
    const owners = [3, 1, 2, 5, 4].map(patientAt)
    const change = (place: number) =>
      server.hospital.changePatient({ ...(owners[place] as PatientRecord), identifiers: numbers[place] })
    // Place 3 is left out, so patient 5 doesn't get a new card yet. Patient 4 is given the card
    // that 5 still holds and is refused. The pattern below allows no comma, which means that just
    // one object may be missing.
    for (const place of [0, 1, 2, 4]) change(place)
    await expect(page.offlinePull()).rejects.toThrow(/^Still missing on this device: [^,]*$/)
    const found = async () => {
      const people: unknown[] = []
      for (const own of numbers) {
        const { data } = await page.patientService.search('', 0, own?.[0]?.identifier ?? '')
        people.push(data.pageOfResults.map(({ uuid }) => uuid))
      }
      return people
    }
    const uuids = owners.map(({ uuid }) => [uuid])
    // The first three cards find their new owners. The last two still find their old ones,
    // patients 4 and 5, which is why the two entries are turned round.
    expect(await found()).toEqual([...uuids.slice(0, 3), uuids[4], uuids[3]])
    change(3)
    await page.offlinePull()
    expect(await found()).toEqual(uuids)
  })

  // In a later download the refused patient makes each run fail and is named in the error, while
  // patient 3 behind is stored. Putting the patient off is not enough to end well, because
  // somebody has to settle the identifier.
  it('go on behind a patient whom the store refuses, and fail until that patient is stored', async () => {
    const twin = patientAt(2)
    server.hospital.changePatient({ ...twin, identifiers: patientAt(1).identifiers })
    renameAtServer(3, 'Behind')
    await expect(page.offlinePull()).rejects.toThrow(twin.uuid)
    expect([await storedName(3), await device.store.getAllLogs()]).toMatchObject([
      'Behind',
      [{ stackTrace: expect.stringContaining('already in use') }],
    ])
    await expect(page.offlinePull()).rejects.toThrow(twin.uuid)

    // The identifier was given to the wrong one, and the server hears of that only now.
    const identifiers = twin.identifiers?.map(one => ({ ...one, identifier: `NEW-${one.identifier}` }))
    // Patient 1 gets other identifiers, made from those that the twin had before the change. That
    // frees the disputed one, and the same run must store both and leave nobody put off.
    server.hospital.changePatient({ ...patientAt(1), identifiers })
    await page.offlinePull()
    expect([(await stored(2))?.identifiers?.[0]?.identifier, await device.store.getPostponedObjects()]).toEqual([
      patientAt(2).identifiers?.[0]?.identifier,
      [],
    ])
  })
})

describe.each(platforms)('a change that is not sent yet, on %s,', platform => {
  beforeEach(async () => {
    await prepare(platform)
    await fill()
  })

  /**
   * Store, queue and server live in this process: after so many turns of the event loop, whatever nothing holds back is
   * done.
   */
  const letRun = async () => {
    for (let turn = 0; turn < 300; turn++) await new Promise(setImmediate)
  }

  // A record counts as unsent while its event is in the queue or in the error queue. The patient
  // waits in the first and the encounter in the second, and each is replaced by the server's copy
  // only after its own event is removed.
  it('stays, in either queue, and the record is fetched once its event is gone', async () => {
    const { encounterUuid } = encounterOf(0)
    const { eventQueue } = page
    await renameOnDevice(page, 5, 'Edited here')
    await device.store.insertEncounterData({ ...encounterOf(0), locationName: 'Edited here' })
    const refused = await eventQueue.addToErrorQueue({ type: 'encounter', encounterUuid, dbName: DATABASE })
    // An event of another database must not hold back the patient of the same uuid in this one, so
    // patient 6 is overwritten at the first pull.
    await eventQueue.addToErrorQueue({ url: '/', patientUuid: patientAt(6).uuid, dbName: 'Another' })
    for (const number of [5, 6]) renameAtServer(number, 'Edited there')
    const edited = (encounter: EncounterTransaction) => ({ ...encounter, locationName: 'Edited there' })
    server.hospital.amend(encounter => encounter.encounterUuid === encounterUuid, edited)
    const onDevice = async () => [await storedName(5), (await storedEncounter(0))?.locationName, await storedName(6)]

    await page.offlinePull()
    expect(await onDevice()).toEqual(['Edited here', 'Edited here', 'Edited there'])
    // Taking the event out for sending does not remove it. Until it is removed the change may
    // still fail to arrive, so patient 5 keeps the local name in the next pull as well.
    const waiting = await eventQueue.consumeFromEventQueue()
    await eventQueue.removeFromQueue(refused)
    await page.offlinePull()
    expect(await onDevice()).toEqual(['Edited here', 'Edited there', 'Edited there'])
    if (waiting) await eventQueue.removeFromQueue(waiting)
    await page.offlinePull()
    expect([await onDevice(), await device.store.getPostponedObjects()]).toEqual([
      ['Edited there', 'Edited there', 'Edited there'],
      [],
    ])
  })

  // The refused encounter keeps its patient on the device although the server has voided that
  // patient. The card has gone to patient 1 meanwhile, so a search for it must find patient 1
  // alone, even while both records are stored.
  it('keeps a patient whom the server has voided, so that the error log can name whose record is refused', async () => {
    const { encounterUuid, patientUuid } = encounterOf(0)
    const refused = await page.eventQueue.addToErrorQueue({ type: 'encounter', encounterUuid, dbName: DATABASE })
    const { identifiers } = patientAt(0)
    server.hospital.changePatient({ ...patientAt(0), voided: true })
    // The two were one person, and the other keeps the card.
    server.hospital.changePatient({ ...patientAt(1), identifiers })
    // The second run meets the patient among the objects put off, no longer in the log, and must
    // hold back the removal there too.
    for (const _ of ['once', 'again']) await page.offlinePull()
    expect((await stored(0))?.uuid).toBe(patientUuid)
    const { data } = await page.patientService.search('', 0, identifiers?.[0]?.identifier ?? '')
    expect(data.pageOfResults.map(({ uuid }) => uuid)).toEqual([patientAt(1).uuid])
    await page.eventQueue.removeFromQueue(refused)
    await page.offlinePull()
    expect([await stored(0), await device.store.getPostponedObjects()]).toEqual([undefined, []])
  })

  it('is followed by the copy of the server later, even if another record that waited cannot be had', async () => {
    for (const number of [5, 6]) {
      await renameOnDevice(page, number, 'Edited here')
      renameAtServer(number, 'Edited there')
    }
    await page.offlinePull()
    for (const _ of [5, 6])
      await page.eventQueue.consumeFromEventQueue().then(item => item && page.eventQueue.removeFromQueue(item))
    // The fault hits whichever of the two patients is asked for first. The names are therefore
    // sorted before they are compared: one is still the local one and the other the server's.
    server.faults.add({ request: 'GET */v1/patient/*', times: 1, status: 500 })
    await expect(page.offlinePull()).rejects.toThrow('Still missing')
    expect([[await storedName(5), await storedName(6)].sort(), await device.store.getAllLogs()]).toMatchObject([
      ['Edited here', 'Edited there'],
      [{ responseStatus: 500 }],
    ])
    await page.offlinePull()
    expect([await storedName(5), await storedName(6)]).toEqual(['Edited there', 'Edited there'])
  })

  // Looking at the queue before reading is not enough. The other window saves after that look has
  // found nothing, so the writing itself has to notice the newer change and leave it.
  it('stays when another window saves it between the look at the queue and the writing', async () => {
    renameAtServer(5, 'Edited there')
    const look = page.eventQueue.unsentAmong.bind(page.eventQueue)
    let saving: Promise<unknown> | undefined
    vi.spyOn(page.eventQueue, 'unsentAmong').mockImplementationOnce(async (...question) => {
      const unsent = await look(...question)
      // Not awaited here, because the saving may have to wait for the download that this look
      // belongs to. It gets time to go as far as it can and is awaited after the pull.
      saving = renameOnDevice(device.openPage(), 5, 'Edited here')
      await letRun()
      return unsent
    })
    await page.offlinePull()
    await saving
    expect(await storedName(5)).toBe('Edited here')
  })

  // Here the event may already have left the queue by the time the older copy is written, so a
  // look at the queue would find nothing. The device must notice in another way that the copy in
  // hand was read before the change.
  it('stays when another window saves and sends it while the older copy is on its way', async () => {
    renameAtServer(5, 'Edited there')
    const other = device.openPage()
    const read = page.eventLogService.getDataForUrl.bind(page.eventLogService)
    let sending: Promise<unknown> | undefined
    vi.spyOn(page.eventLogService, 'getDataForUrl').mockImplementationOnce(async url => {
      const older = await read(url)
      await renameOnDevice(other, 5, 'Edited here')
      sending = other.offlinePush()
      await letRun()
      return older
    })
    // The event log tells of that change only in a later download.
    server.faults.add({ request: 'GET *events/patient', times: 1 })
    server.faults.add({ request: 'GET *events/patient', status: 200, body: { events: [] } })
    await page.offlinePull()
    expect([await sending, await storedName(5), patientAt(5).person.names?.[0]?.givenName]).toEqual([
      'succeeded',
      'Edited here',
      'Edited here',
    ])
  })
})

describe.each(platforms)('what was observed in the latest visits, on %s', platform => {
  // Gives the answer as text, so that a test can look for a value without knowing how the rows are
  // laid out. The last argument limits the answer to the patient's latest visits.
  const temperatures = async (numberOfVisits: number) => {
    const { data } = await page.observationsService.fetch(patientAt(0).uuid, ['Temperature'], undefined, numberOfVisits)
    return JSON.stringify(data)
  }
  /** Into a visit of its own, of which the device has never heard. */
  function recordAtServer(value: number, encounterDateTime: Date) {
    const { accounts, visits } = server.hospital
    const patientUuid = patientAt(0).uuid
    const { uuid: visitUuid } = visits.open({ patientUuid, type: 'OPD', start: encounterDateTime })
    const observations = [anObservation('Temperature', value, { concept: { uuid: conceptUuid('Temperature') } })]
    const encounter = anEncounter({ patientUuid, visitUuid, encounterDateTime, observations })
    server.hospital.saveEncounter(encounter, accounts[0] as Account)
    return visitUuid
  }

  // Without its visit, an encounter has no certain place among the latest visits. The one from
  // today is shown at once, but the one from 2001 is left out even when a hundred visits are asked
  // for, and appears when its visit is there.
  it('holds an encounter whose visit the server does not give, unless it is older, until a later run brings that visit', async () => {
    await prepare(platform)
    await fill()
    const visits = [recordAtServer(38.25, new Date()), recordAtServer(36.75, new Date(2001, 0))]
    const takeBack = server.faults.add({ request: 'GET */visit/*', status: 500 })
    await expect(page.offlinePull()).rejects.toThrow('Still missing')
    expect(await temperatures(1)).toContain('38.25')
    expect(await temperatures(100)).not.toContain('36.75')

    takeBack()
    // The first of the two runs uses up both 404 answers, one for each visit. It ends without an
    // error, as what the server doesn't have fails no run, and the second run brings both visits.
    server.faults.add({ request: 'GET */visit/*', times: 2, status: 404 })
    for (const _ of ['in vain', 'again']) await page.offlinePull()
    for (const uuid of visits) expect(await device.store.getVisitByUuid(uuid)).toBeDefined()
    expect(await temperatures(100)).toContain('36.75')
    expect(await device.store.getPostponedObjects()).toEqual([])
  })

  it.each([
    { event: 'nothing else happens' },
    { event: 'a change of its encounter is unsent', isUnsent: true },
    { event: 'another login location is about to be set up', isInitial: true },
    { event: 'another one is, at a server that prepares no files', isInitial: true, hasFiles: false },
  ])(
    'stays when the server joins a visit to an earlier one and $event',
    async ({ isUnsent = false, isInitial = false, hasFiles = true }) => {
      await prepare(platform)
      if (!hasFiles) server.faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: [] })
      await fill()
      // The two temperatures belong to visits three days apart, so at first the latest visit shows
      // 38.25 alone. After the joining both must show for a single visit, whichever comes first.
      const earlier = recordAtServer(36.75, new Date(Date.now() - 3 * 86_400_000))
      const joined = recordAtServer(38.25, new Date())
      await page.offlinePull()
      expect(await temperatures(1)).not.toContain('36.75')

      const { encounterUuid } = encounterOf(0)
      const encounter = (await storedEncounter(0)) as EncounterTransaction
      const event = { type: 'encounter', encounterUuid, dbName: DATABASE } as const
      if (isUnsent) await page.eventQueue.saveAndQueue(event, () => device.store.insertEncounterData(encounter))
      const { visits } = server.hospital
      // The joining: the later visit is voided, the earlier one is open again, and encounter 0 now
      // belongs to it. The temperature of 38.25 still names the voided visit and must not
      // disappear with it.
      visits.write({ ...(visits.find(joined) as VisitRecord), voided: true })
      visits.write({ ...(visits.find(earlier) as VisitRecord), stopDatetime: null })
      server.hospital.amend(
        each => each.encounterUuid === encounterUuid,
        each => ({ ...each, visitUuid: earlier }),
      )
      // Where a change was unsent, it is sent before the download, so that the encounter's own
      // event no longer holds back what the server says of it.
      expect(await page.offlinePush()).toBe('succeeded')
      await page.offlinePull(isInitial)
      expect(await temperatures(1)).toMatch(/38\.25.*36\.75|36\.75.*38\.25/)
    },
  )
})

// The groups end at 1, 11, 21 and 31. A rest follows while the end lies within the 25 patients,
// hence after 1, 11 and 21 but not after the last group, behind which nothing waits.
it('rests on a tablet after the first patient of a file and every tenth from there', async () => {
  await prepare('android')
  await device.store.insertMarker('patient', null, ['all'])
  page.offlineService.setItem('eventLogCategories', ['patient'])
  const patients = Array.from({ length: 25 }, (_, number) => patientAt(number))
  server.faults.add({ request: 'GET *vellico/patientfiles', status: 200, body: ['all.json'] })
  server.faults.add({ request: FILE, status: 200, body: { patients, lastReadEventUuid: 'last' } })
  const restedAfter: number[] = []
  const later = setTimeout
  vi.spyOn(globalThis, 'setTimeout').mockImplementation((then, milliseconds) => {
    // A timer of 100 milliseconds is the rest, and the number saved at that moment tells after
    // which patient it came. The real timer is still started, so that the download goes on.
    if (milliseconds === 100) restedAfter.push(page.initSyncInfo.savedEvents)
    return later(then, milliseconds)
  })
  await page.offlineSyncService.sync(true)
  expect([restedAfter, await storedPatients()]).toEqual([[1, 11, 21], 25])
})

// The log of encounters has long passed those of a patient who lived elsewhere, so they must be
// fetched when the patient appears. That has to work a second time as well, for somebody whose
// records the device once had.
it.each(platforms)(
  'somebody who moves into the area of a device on %s comes with her earlier records, also after some time elsewhere',
  async platform => {
    await prepare(platform)
    const { accounts, encounters, patients } = server.hospital
    const [here, ...others] = Array.from({ length: PATIENTS }, (_, number) => patientAt(number))
    const area = patients.areaOf(here as PatientRecord) ?? ''
    for (const category of ['patient', 'encounter']) await device.store.insertMarker(category, null, [area])
    page.offlineService.setItem('initSyncFilter', [area])
    await fill()
    const isTreatedElsewhere = (each: PatientRecord) =>
      patients.areaOf(each) !== area && encounters.of(each.uuid).some(({ drugOrders }) => drugOrders?.length)
    const moving = others.find(isTreatedElsewhere) as PatientRecord
    const patientUuid = moving.uuid
    // Makes sure that the patient is not on the device beforehand; otherwise the move would prove
    // nothing.
    expect(await device.store.getPatientByUuid(patientUuid)).toBeUndefined()
    const { addresses, preferredAddress } = here?.person ?? {}
    const moveHere = async () => {
      server.hospital.changePatient({ ...moving, person: { ...moving.person, addresses, preferredAddress } })
      await page.offlinePull()
      const stored = await device.store.getEncountersByPatientUuid(patientUuid)
      const uuidsOf = (records: readonly EncounterTransaction[]) => records.map(each => each.encounterUuid).sort()
      expect(uuidsOf(stored.map(({ encounter }) => encounter))).toEqual(uuidsOf(encounters.of(patientUuid)))
      expect(await device.store.getPostponedObjects()).toEqual([])
    }
    await moveHere()
    // The record from before the move takes the patient back to the old area. The encounter saved
    // there meanwhile is one that the device was not told of, and the second move must bring it
    // along with the others.
    server.hospital.changePatient(moving)
    server.hospital.saveEncounter(anEncounter({ encounterUuid: 'elsewhere', patientUuid }), accounts[0] as Account)
    await moveHere()
  },
)

// While one area rests, the others must be able to go on. The rests are held until all four areas
// are in one; if the areas were stored one after another, the first rest would never end and the
// test would run out of time.
it('stores the patients of other areas on a tablet while those of one rest', async () => {
  await prepare('android')
  const areas = ['north', 'east', 'south', 'west']
  await device.store.insertMarker('patient', null, areas)
  page.offlineService.setItem('eventLogCategories', ['patient'])
  // Each area gets one list and one file with a single patient. On a tablet a rest follows the
  // first patient of a file, so there is exactly one rest for each area.
  for (const [number, area] of areas.entries()) {
    server.faults.add({ request: 'GET *vellico/patientfiles', times: 1, status: 200, body: [`${area}.json`] })
    const body = { patients: [patientAt(number)], lastReadEventUuid: 'last' }
    server.faults.add({ request: FILE, times: 1, status: 200, body })
  }
  const later = setTimeout
  const resting: (() => void)[] = []
  vi.spyOn(globalThis, 'setTimeout').mockImplementation((then, milliseconds) => {
    if (milliseconds !== 100) return later(then, milliseconds)
    // None ends before all have begun.
    if (resting.push(then) === areas.length) for (const end of resting) end()
    // The caller still gets a real timer back, but one that does nothing, since the rest itself is
    // ended by the line above.
    return later(() => undefined)
  })
  await page.offlineSyncService.sync(true)
  expect(await storedPatients()).toBe(areas.length)
})

// The status is 200 but the body lacks what belongs there. Taken at its word, it would be stored
// as the patient's results or read as a log without events. It has to fail the download as a 502,
// and a later one must bring the real answer.
it.each(['GET *labOrderResults', 'GET *events/encounter'])(
  "takes no gateway's notice for the answer to %s",
  async request => {
    await prepare('chrome-app')
    const takeBack = server.faults.add({ request, status: 200, body: { message: 'Back soon' } })
    await expect(fill()).rejects.toMatchObject({ status: 502 })
    takeBack()
    await fill()
    expect(await device.store.getLabOrderResultsForPatient(patientAt(0).uuid)).toHaveProperty('results.results')
  },
)
