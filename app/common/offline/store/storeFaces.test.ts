// @vitest-environment node
import { describe, expect, it, vi } from 'vitest'
import { nativeObjects } from '../../../../sandbox/tablet/nativeObjects'
import { memoryStoreWorker } from '../../../../tests/device/memoryStoreWorker'
import { otherShell } from '../../../../tests/device/otherShell'
import { withOwnKeys } from '../../../../tests/device/withOwnKeys'
import {
  aConcept,
  anAttribute,
  anEncounter,
  anObservation,
  aPatient,
  attributeTypes,
  aVisit,
  people,
} from '../../records/testRecords'
import { generateUuid } from '../../util/uuid'
import { OfflineDbService } from './browser/offlineDbService'
import { OfflineSearchDbService } from './browser/offlineSearchDbService'
import { memoryDatabases } from './core/memoryDatabases'
import { AndroidDbService } from './tablet/androidDbService'
import { nativeMethods } from './tablet/nativeMethods'
import { type StoreUnderTest, storeCases } from './testCases'

/** What a page holds around the store. Another window has logged in since, and the server answers as a test says. */
function aPage() {
  // The stored name of the current database is another window's. A store that went by this entry
  // instead of by what it has opened itself would miss its own records.
  const entries: Record<string, unknown> = {
    initialSyncStatus: { Zanvik: { synced: 'complete' } },
    currentDbName: 'Elsewhere_db',
  }
  // By default the server cannot be reached, so saving an encounter has to succeed without its
  // visit. A test that needs an answer replaces the mock.
  return {
    offlineService: {
      getItem: <T>(key: string) => (entries[key] ?? null) as T | null,
      setItem: (key: string, value: unknown) => void Object.assign(entries, { [key]: value }),
    },
    constants: { hostURL: '', visitUrl: '/visit' },
    eventLogService: { getDataForUrl: vi.fn().mockRejectedValue(new Error('No network')) },
  }
}

/**
 * The store and the search get the same worker, otherwise the search would not see what the store
 * has written. The search is a service of its own in the browser app, and is attached here because
 * the shared cases expect it on the store.
 */
async function inBrowserApp(page = aPage()) {
  const storeWorker = await memoryStoreWorker()
  const offlineSearchDbService = new OfflineSearchDbService({ storeWorker })
  const search: StoreUnderTest['search'] = parameters => offlineSearchDbService.search(parameters)
  return Object.assign(new OfflineDbService({ ...page, storeWorker, offlineSearchDbService }), { search })
}

/**
 * The parts beneath the service are handed out too: a test can replace a method of the bridge that
 * the service calls, or reach the databases with plain SQL.
 */
async function onTablet(page = aPage()) {
  const databases = await memoryDatabases()
  const objects = nativeObjects(databases)
  const bridge = objects.AndroidOfflineService
  return Object.assign(new AndroidDbService({ ...page, ...objects }), { bridge, databases, objects })
}

/**
 * The shared database is opened first and the patient database last, one after the other. Tests
 * that need a store with nothing open call the maker directly.
 */
async function opened<S extends StoreUnderTest>(made: Promise<S>): Promise<S> {
  const store = await made
  for (const name of ['metaData', 'Zanvik']) store.init(await store.initSchema(name))
  return store
}

const faces: Readonly<Record<string, (page?: ReturnType<typeof aPage>) => Promise<StoreUnderTest>>> = {
  offlineDbService: inBrowserApp,
  androidDbService: onTablet,
}

// Both stores go through the same cases, each case with a store of its own, so neither may differ
// in what the cases check.
describe.each(Object.entries(faces))('%s', (_, make) => {
  it.each(Object.entries(storeCases))('%s', async (_, check) => check(await opened(make()), expect, 'Zanvik'))

  it('names the patient database that is open, and before that none', async () => {
    const store = await make()
    const names = []
    for (const name of ['metaData', 'Zanvik', 'metaData']) {
      store.init(await store.initSchema(name))
      names.push(store.getNameOfCurrent())
    }
    // The shared database never counts as the current one: opened first it gives no name, and
    // opened again it does not displace Zanvik.
    expect(names).toEqual([undefined, 'Zanvik', 'Zanvik'])
  })

  it('stays with its patient database while the shared one is opened again and others are written to', async () => {
    const store = await opened(make())
    store.init('metaData')
    expect(await store.getEncountersByPatientUuid(people.meena.uuid)).toEqual([])
    // Other_db gets its schema but is not made current by init, so only the explicit argument
    // leads there. The patient must then be missing from Zanvik.
    await store.createPatient({ patient: people.meera }, await store.initSchema('Other_db'))
    await store.createPatient({ patient: people.meena })
    expect(store.getCurrentDbName()).toBe('Zanvik')
    expect(await store.getPatientByUuid(people.meena.uuid, 'Zanvik')).toBeDefined()
    expect(await store.getPatientByUuid(people.meera.uuid)).toBeUndefined()
  })

  it("answers a save before the server gives its visit, which goes into the encounter's database", async () => {
    const page = aPage()
    const store = await opened(make(page))
    const visit = aVisit()
    let answer = () => {}
    // The function given to the promise runs at once, so answer is already the real one when the
    // encounter is saved. The request stays open until the test calls it; a save that waited for
    // the visit would hang on the next line.
    page.eventLogService.getDataForUrl.mockReturnValue(new Promise(done => (answer = () => done({ data: visit }))))
    await store.createEncounter(anEncounter({ visitUuid: visit.uuid }))
    expect(page.eventLogService.getDataForUrl).toHaveBeenCalledWith(`/visit/${visit.uuid}`)
    const insertVisitData = vi.spyOn(store, 'insertVisitData')
    // The current database changes between the save and the server's answer. A late write that
    // used the current one would put the visit into Other_db.
    store.init(await store.initSchema('Other_db'))
    answer()
    // Nobody holds the promise of the late write, so the test waits until the spied method has
    // resolved before it looks for the visit.
    await vi.waitFor(() => expect(insertVisitData).toHaveResolved())
    store.init('Zanvik')
    expect(await store.getVisitByUuid(visit.uuid)).toEqual({ visitJson: visit })
  })
})

describe('the browser app', () => {
  it('runs one search at a time, and is free again after one that failed', async () => {
    const store = await inBrowserApp()
    // The failed search must also release the flag that marks one as running, or the first of the
    // two searches below would get the empty record.
    await expect(store.search({ q: '' })).rejects.toThrow('No patient database is open')
    store.init(await store.reinitSchema('Zanvik'))
    await store.createPatient({ patient: people.meena })
    // Both start before either is answered. The first sets its flag before it waits, so the second
    // is turned away with [{}] and does not queue.
    const answers = await Promise.all([store.search({ q: 'mee' }), store.search({ q: 'meen' })])
    expect(answers.map(({ data }) => data.pageOfResults)).toEqual([
      [expect.objectContaining({ uuid: people.meena.uuid })],
      [{}],
    ])
  })

  it('answers empty lab results for a patient who has none', async () => {
    // The tablet answers undefined in the same case, so callers have to cope with both.
    const answer = await (await opened(inBrowserApp())).getLabOrderResultsForPatient({ patientUuid: generateUuid() })
    expect(answer).toEqual({ results: { results: [], tabularResult: { dates: [], orders: [], values: [] } } })
  })

  it("stores a set's members and renews a member's sets, each on its own", async () => {
    const store = await opened(inBrowserApp())
    const [vitals, pulse] = [aConcept('Vitals'), aConcept('Pulse')]
    await store.insertConceptAndUpdateHierarchy({ results: [{ ...vitals, setMembers: [pulse] }] })
    // Weight is stored with Vitals as its parent, but the record of Vitals keeps its old members:
    // the last check finds a single member, Pulse, now with its unit.
    await store.updateChildren({ ...vitals, setMembers: [aConcept('Weight')] })
    await store.updateParentJson({ ...pulse, units: '/min' })
    expect(await store.getAllParentsInHierarchy('Weight')).toEqual(['Weight', 'Vitals'])
    expect((await store.getConcept(vitals.uuid))?.data.results[0]?.setMembers).toMatchObject([{ units: '/min' }])
  })
})

describe('the tablet', () => {
  it.each(Object.entries(storeCases))('on a shell that somebody else has written %s', async (_, check) => {
    // The cases run once more over wrapped native objects. The service is built here and not by
    // onTablet, because the wrapping has to come before it receives them.
    const objects = otherShell(nativeObjects(await memoryDatabases()))
    await check(await opened(Promise.resolve(new AndroidDbService({ ...aPage(), ...objects }))), expect, 'Zanvik')
  })

  it('speaks to its shell in JSON texts, save where the shell wants it otherwise', async () => {
    const store = await opened(onTablet())
    const insertReferenceData = vi.spyOn(store.bridge, 'insertReferenceData')
    await store.insertReferenceData('DefaultEncounterType', 'Consultation', null)
    await store.insertReferenceData('Genders', { F: 'Female' }, '"1"')
    // A text goes over as it is, without a second pair of quotes, while an object becomes JSON.
    // The etag is passed on unchanged in both calls.
    expect(insertReferenceData.mock.calls).toEqual([
      ['DefaultEncounterType', 'Consultation', null],
      ['Genders', '{"F":"Female"}', '"1"'],
    ])
    await store.insertMarker('patient', null, ['202020'])
    // The filters are a JSON text within the marker's JSON text, so one parse still leaves a
    // string.
    expect(JSON.parse(store.bridge.getMarker('patient') ?? '').filters).toBe('["202020"]')
    const visit = aVisit()
    await store.insertVisitData(visit)
    expect(await store.getVisitDetailsByPatientUuid(people.meena.uuid)).toEqual([JSON.stringify(visit)])
    expect(await store.getLabOrderResultsForPatient(people.meena.uuid)).toBeUndefined()
  })

  it('writes to its own database, whichever another window gave the shell', async () => {
    const store = await opened(onTablet())
    // This goes past the store straight to the shell, as another window would. The shell's current
    // database is now Other_db, which the store has not been told.
    store.bridge.init(store.bridge.initSchema('Other_db'))
    await store.insertReferenceData('PersonAttributeType', { results: [attributeTypes.phone] }, null)
    expect(await store.getAttributeTypes()).toEqual([expect.objectContaining({ attributeName: 'phoneNumber' })])
    // Now the shell stands at the shared database. Encounter and patient must still reach Zanvik,
    // which the last check asks for by name.
    store.bridge.init('metaData')
    await store.createEncounter(anEncounter({ observations: [anObservation('Pulse', 72)] }))
    await store.createPatient({ patient: people.meena })
    expect(await store.getEncountersByPatientUuid(people.meena.uuid)).toHaveLength(1)
    expect(await store.getPatientByUuid(people.meena.uuid, 'Zanvik')).toBeDefined()
  })

  it('keeps the relatives that another window has entered, also where the first download brought nobody', async () => {
    const objects = nativeObjects(await memoryDatabases())
    // Two services over the same native objects act as two windows: they share the stored data,
    // but each has its own memory of what it has seen.
    const aWindow = () => opened(Promise.resolve(new AndroidDbService({ ...aPage(), ...objects })))
    const [one, other] = [await aWindow(), await aWindow()]
    // The first window has its marker and a patient without relatives before the other enters any.
    // Whatever it concluded from that is out of date when it saves Meena.
    await one.insertMarker('patient', 'event 1', null)
    await one.createPatient({ patient: people.samir })
    const profile = { patient: people.meena, relationships: [{ uuid: 'mother' }] }
    await other.createPatient(profile)
    // This profile has no list of relationships, which means that the stored ones stay. An empty
    // result here would lose the mother that the other window entered.
    await one.createPatient({ patient: people.meena })
    expect(await other.getPatientByUuid(people.meena.uuid)).toEqual(profile)
  })

  it("takes its shell's keys as they are: only the names of databases are the app's", async () => {
    const objects = nativeObjects(await memoryDatabases())
    const { AndroidOfflineService } = withOwnKeys(objects)
    const store = new AndroidDbService({ ...aPage(), ...objects, AndroidOfflineService })
    const [metaData, patients] = [await store.initSchema('metaData'), await store.initSchema('Zanvik')]
    // The keys are used just as initSchema returned them. The shared one comes last again, and
    // must not take the place of the patient database.
    for (const key of [metaData, patients, metaData]) store.init(key)
    await store.createPatient({ patient: people.meena })
    // getCurrentDbName gives the shell's key here, not the name "Zanvik"; getNameOfCurrent is the
    // one that gives names.
    expect([store.getCurrentDbName(), await store.getPatientByUuid(people.meena.uuid, patients)]).toEqual([
      patients,
      { patient: people.meena },
    ])
  })

  it('names the method that its shell lacks, before anything is asked of it', async () => {
    const objects = nativeObjects(await memoryDatabases())
    // Method names are sorted, so their order does not matter, but the order of the objects
    // themselves does.
    const methodsOf = (given: object) =>
      Object.entries(given).map(([name, object]) => [name, Object.keys(object).sort()])
    // The native objects of the sandbox have no AppUpdateService, so its methods are added by
    // hand. Only the keys are compared; the values 1 mean nothing.
    expect(methodsOf(nativeMethods)).toEqual(
      methodsOf({ ...objects, AppUpdateService: { getVersion: 1, updateApp: 1 } }),
    )
    const { insertObservationData: _, ...AndroidOfflineService } = objects.AndroidOfflineService
    // One shell lacks a single method, the other a whole object. For the latter the message still
    // names a method, so it reads alike in both cases.
    const lacking = [
      [{ AndroidOfflineService }, 'AndroidOfflineService.insertObservationData'],
      [{ AndroidFormDbService: undefined }, 'AndroidFormDbService.insertForm'],
    ] as const
    for (const [given, name] of lacking) {
      const store = new AndroidDbService(Object.assign({ ...aPage(), ...objects }, given))
      // initSchema is the first call that a page makes of the store, so a shell that does not fit
      // is noticed before any record is written.
      await expect(store.initSchema('metaData')).rejects.toThrow(`The tablet's shell has no ${name}`)
    }
  })

  it("gives a coded attribute's concept as its last field", async () => {
    const store = await opened(onTablet())
    // The concept is given as the first field on purpose, so that the order read back cannot
    // simply be the order given.
    const patient = aPatient({
      attributes: [{ hydratedObject: 'secondary', ...anAttribute('education', 'Secondary') }],
    })
    await store.createPatient({ patient })
    const [attribute = {}] = (await store.getPatientByUuid(patient.uuid))?.patient.person.attributes ?? []
    expect(Object.entries(attribute).at(-1)).toEqual(['hydratedObject', 'secondary'])
  })

  it('keeps a patient whose correction is refused, also when its shell leaves out what is empty', async () => {
    const store = await opened(onTablet())
    const patient = aPatient({ attributes: [anAttribute('education', null)] })
    await store.createPatient({ patient })
    // This second patient takes the identifier ZAN1, which the correction below will ask for.
    await store.createPatient({ patient: aPatient({ identifier: 'ZAN1' }) })
    const { getPatientByUuid } = store.bridge
    // The replacer drops each property whose value is the empty string. The store then reads back
    // less than it wrote, and must still be able to keep the old record.
    const filled = (text: unknown) =>
      JSON.stringify(JSON.parse(String(text)), (_, value) => (value === '' ? undefined : value))
    store.bridge.getPatientByUuid = (...asked) => filled(getPatientByUuid(...asked))
    // The uuid is the first patient's, so this is a correction and not a new patient. It clashes
    // with the holder of ZAN1 and is refused with the code 201.
    const taken = aPatient({ uuid: patient.uuid, identifier: 'ZAN1', givenName: 'After' })
    await expect(store.createPatient({ patient: taken })).rejects.toMatchObject({ code: 201 })
    expect((await store.getPatientByUuid(patient.uuid))?.patient.identifiers).toEqual(patient.identifiers)
  })

  it('tells that a correction is saved though its shell fails to clear up, which the next screen does', async () => {
    const store = await opened(onTablet())
    const patient = aPatient({ nationalId: '44-1' })
    await store.createPatient({ patient })
    const { deletePatientData, getPatientByUuid } = store.bridge
    // From the first failure on, reading the patient fails too, so the store cannot look up what
    // is there in order to recover.
    const fail = () => {
      store.bridge.getPatientByUuid = fail
      throw new Error('Locked')
    }
    store.bridge.deletePatientData = fail
    // Only the first identifier is left, so the old entry for 44-1 is what remains to be cleared
    // up.
    const corrected = { ...patient, identifiers: patient.identifiers?.slice(0, 1) }
    expect(await store.createPatient({ patient: corrected })).toEqual({ data: { patient: corrected } })
    Object.assign(store.bridge, { deletePatientData, getPatientByUuid })
    // The shell works again, and opening the database is what finishes the clearing: afterwards a
    // search for the dropped identifier must find nobody.
    store.init(await store.initSchema('Zanvik'))
    expect((await store.search({ identifier: '44-1' })).data.pageOfResults).toEqual([])
    expect(await store.getPatientByUuid(patient.uuid)).toEqual({ patient: corrected })
  })

  it('stores a record whole or not at all, wherever its disk is full, and goes on reading', async () => {
    const store = await opened(onTablet())
    const sql = store.databases.named('Zanvik')
    await store.createPatient({ patient: people.meena })
    await store.insertVisitData(aVisit({ uuid: 'visit' }))
    const pages = Number(Object.values(sql.rows('PRAGMA page_count')[0] ?? {})[0])
    // With pages of 4096 bytes, 30,000 characters need at least eight, so a small limit stops the
    // write in the middle and not only at its start.
    const photo = { patient: people.meena, image: 'x'.repeat(30_000) }
    const observations = ['Pulse', 'Weight'].map(name => anObservation(name, 'x'.repeat(30_000)))
    const encounter = anEncounter({ patientUuid: people.meena.uuid, visitUuid: 'visit', observations })
    const outcome = (write: Promise<unknown>) =>
      write.then(
        () => 'stored',
        failure => failure.code,
      )
    let [isEdited, refusals] = [false, 0]
    // Each round allows the file one more page, so the disk is full at a later point of the write
    // each time. The loop ends when the encounter fits.
    for (let [room, isSaved] = [0, false]; !isSaved; room++) {
      sql.run(`PRAGMA max_page_count = ${pages + room}`)
      // Once the photo is stored it is not written again, and the further pages are left to the
      // encounter.
      const outcomes = [isEdited ? 'stored' : await outcome(store.createPatient(photo))]
      isEdited = outcomes[0] === 'stored'
      expect((await store.getPatientByUuid(people.meena.uuid))?.image).toBe(isEdited ? photo.image : undefined)
      // Saving a patient replaces what was stored. A refused save must leave the old row findable,
      // in every round.
      expect((await store.search({ q: 'meena' })).data.pageOfResults).toHaveLength(1)
      outcomes.push(await outcome(store.insertEncounterData(encounter)))
      isSaved = outcomes[1] === 'stored'
      // The outcomes are the expected side here, so each of them has to be "full" or "stored"; any
      // other failure code breaks the test.
      expect(['full', 'stored']).toEqual(expect.arrayContaining(outcomes))
      const stored = (await store.getEncounterByEncounterUuid(encounter.encounterUuid))?.encounter
      const rows = await store.getObservationsForVisit('visit')
      // The encounter's own text and the separate observation rows must agree: both observations
      // in both places, or none in either. A count of one would be a record stored by half.
      expect([stored?.observations?.length ?? 0, rows.length]).toEqual(isSaved ? [2, 2] : [0, 0])
      refusals += isSaved ? 0 : 1
    }
    // The loop would also end if the photo had never been stored, hence the first check. More than
    // five refusals show that the limit struck at several points and not just once.
    expect([isEdited, refusals > 5]).toEqual([true, true])
  })
})
