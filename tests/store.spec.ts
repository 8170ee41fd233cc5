/*
 * Runs the offline store in real browsers and checks that what it has answered stays stored. The
 * shared cases run first, once for each face of the store; then come several windows at once, a
 * full disk, and browsers killed or files damaged in the middle of a write. One served page is
 * shared by all the tests. Those that must outlive a browser start a second one on the same
 * profile folder through the startBrowser fixture, and read back there what the first had
 * confirmed.
 */
import { appendFileSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, test as base, expect, type Page } from '@playwright/test'
import type { GroupedWrite } from '../app/common/offline/store/localStore'
import { type StoreUnderTest, storeCases } from '../app/common/offline/store/testCases'
import type { PatientRecord } from '../app/common/records/patient'
import { anEncounter, aPatient, people } from '../app/common/records/testRecords'
import { generateUuid } from '../app/common/util/uuid'
import { ownBrowser } from '../sandbox/store/ownBrowser'
import { serveStore } from '../sandbox/store/serve'
import { storeInPage, storeInWindow } from '../sandbox/store/storeInPage'

type Browser = ReturnType<typeof ownBrowser>

/** `startBrowser` starts browsers that keep their files on the disk, all in the same profile. */
const test = base.extend<{ profile: string; startBrowser: () => Browser }>({
  // biome-ignore lint/correctness/noEmptyPattern: this is how a fixture says that it needs no other
  profile: async ({}, use) => {
    // A folder for each test, so that no test finds another's databases.
    const profile = mkdtempSync(join(tmpdir(), 'zanvik-store-'))
    await use(profile)
    rmSync(profile, { recursive: true })
  },
  startBrowser: async ({ profile }, use) => {
    // Remembers every browser, because a test may start several and may fail before it ends them.
    const started: Browser[] = []
    await use(() => {
      const browser = ownBrowser(profile)
      started.push(browser)
      return browser
    })
    // Fixtures are taken down in reverse, so the browsers are gone before the profile folder is
    // removed. A browser that the test has already killed or closed is killed here once more,
    // which kill has to bear.
    for (const { kill } of started) await kill()
  },
})

// Keeps the tests in order, one at a time, even where the configuration runs tests of a file in
// parallel.
test.describe.configure({ mode: 'default' })

let served: Awaited<ReturnType<typeof serveStore>>
test.beforeAll(async () => {
  served = await serveStore()
})
test.afterAll(() => served.close())

/**
 * initSchema answers the database that init needs, so the order is fixed. Tests that name no
 * database afterwards work on this one.
 */
async function opened(store: StoreUnderTest) {
  await store.init(await store.initSchema('Zanvik'))
  return store
}
const openStore = async (page: Page) => opened(await storeInPage(page, served.address))

/**
 * The tests count by name, so each patient needs a uuid of its own: a write with a known uuid
 * replaces the patient.
 */
const patientsNamed = (givenName: string, length: number) => Array.from({ length }, () => aPatient({ givenName }))
/**
 * Turns patients into the writes of one group, which is stored as a whole or not at all.
 */
const creating = (patients: readonly PatientRecord[]) =>
  patients.map((patient): GroupedWrite => ({ operation: 'createPatient', args: [{ patient }] }))
const countOf = async (store: StoreUnderTest, q: string) => (await store.search({ q })).data.pageOfResults.length

for (const face of ['offlineDbService', 'androidDbService'] as const) {
  test(`${face} does in the browser what it does in memory`, async ({ page }) => {
    // An init script runs before the scripts of each page that loads, so the status is there after
    // the reload below too.
    await page.addInitScript(() => localStorage.setItem('initialSyncStatus', '{"Zanvik":{"synced":"complete"}}'))
    const store = await storeInPage(page, served.address, face)
    for (const [title, check] of Object.entries(storeCases)) {
      await test.step(title, async () => {
        // A new database for each case: they share one page, and would otherwise find each other's
        // patients.
        const database = await store.initSchema(generateUuid())
        await store.init(database)
        await check(store, expect, database)
      })
    }

    await test.step('has on the next page what this one stored, whatever the database is called', async () => {
      // Holds what a path or an address would take for its own signs, and is long: the repeated
      // part alone has 80 characters, which are 200 bytes in UTF-8.
      const name = `../${'वार्ड ७ '.repeat(10)}?#%_db`
      const database = await store.initSchema(name)
      await store.createPatient({ patient: people.meena }, database)
      // Drops all that the page held in memory, so the patient can come only from storage, and the
      // same name must lead to the same database.
      await page.reload()
      expect(await store.getPatientByUuid(people.meena.uuid, await store.initSchema(name))).toEqual({
        patient: people.meena,
      })
    })
  })
}

test.describe('several windows', () => {
  test('read and write in turns', async ({ context }) => {
    // Pages of one context share their storage, so all three windows work on the same database.
    const windows = await Promise.all([1, 2, 3].map(async () => openStore(await context.newPage())))
    const register = async (store: StoreUnderTest) => {
      for (const patient of patientsNamed('Tara', 6)) await store.createPatient({ patient })
    }
    await Promise.all(windows.map(register))
    // Three windows with six patients each make 18, and each window must see those of the others
    // as well.
    expect(await Promise.all(windows.map(store => countOf(store, 'tara')))).toEqual([18, 18, 18])
  })

  test('go on when one closes in the middle of its work', async ({ context }) => {
    const closing = await context.newPage()
    const [store, other] = [await openStore(closing), await openStore(await context.newPage())]
    // All fifty are begun without waiting, so that work is still under way when the window closes.
    const work = patientsNamed('Tara', 50).map(patient => store.createPatient({ patient }))
    // Set up before the window closes, so that the calls it breaks off are caught and not reported
    // as unhandled.
    const ended = Promise.allSettled(work)
    // Waits for the eleventh, so that some writes have certainly been answered.
    await work[10]
    await closing.close()
    const answered = (await ended).filter(({ status }) => status === 'fulfilled')
    // At least as many, not exactly: a write may be stored although the window closed before its
    // answer came.
    expect(await countOf(other, 'tara')).toBeGreaterThanOrEqual(answered.length)
  })

  test('go on while one is frozen, which finishes its work when it wakes', async ({ startBrowser }) => {
    const { openPlainWindow } = startBrowser()
    const [awake, sleeping] = [await openPlainWindow(served.address), await openPlainWindow(served.address)]
    const [other, sleeper] = [await opened(storeInWindow(awake)), await opened(storeInWindow(sleeping))]
    // Leaves a mark that is checked at the end; without it the test could pass though the window
    // never froze.
    await sleeping.evaluate(`document.addEventListener('freeze', () => { window.wasFrozen = true })`)
    const work = patientsNamed('Tara', 50).map(patient => sleeper.createPatient({ patient }))
    // One answer shows that the work has begun; the others are meant to be caught by the freeze.
    await work[0]
    await sleeping.setState('frozen')
    const encounter = anEncounter()
    // Must be answered while the other window sleeps: a frozen window that kept the database to
    // itself would block this line.
    await other.insertEncounterData(encounter)
    await sleeping.setState('active')
    // None of the writes may be lost or refused by the freeze; together they make the 50 counted
    // below.
    await Promise.all(work)
    expect(await sleeping.evaluate('window.wasFrozen')).toBe(true)
    // The sleeper has to see what was written while it was frozen, not an older state of its own.
    expect(await sleeper.getEncountersByPatientUuid(encounter.patientUuid)).toEqual([{ encounter }])
    expect(await countOf(other, 'tara')).toBe(50)
  })
})

test.describe('a full disk refuses a write with a clear reason, keeps what was there and goes on reading', () => {
  // Takes a context, so that the same steps run on a profile on the disk and in a private window.
  // The quota is lowered, raised a little and finally lifted, with a look at the stored patients
  // at each stage.
  async function fillAndClear(context: BrowserContext) {
    const page = await context.newPage()
    const store = await openStore(page)
    await store.createPatient({ patient: people.meena })
    const devTools = await context.newCDPSession(page)
    const { origin } = new URL(served.address)
    // One byte is less than what is already stored, so no file can grow from here on.
    await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 })
    // Two million characters of image make sure that the write needs new room and can't fit into
    // what the files have left.
    const withPhoto = { patient: people.meera, image: 'x'.repeat(2_000_000) }
    await expect(store.createPatient(withPhoto)).rejects.toMatchObject({ code: 'full' })
    // "mee" matches both Meena and Meera, so 1 means that the refused patient left no trace in the
    // search.
    expect(await countOf(store, 'mee')).toBe(1)

    // Opening the store again must work on a full disk too, and a write must still be refused with
    // the same code afterwards.
    await openStore(page)
    expect(await store.getPatientByUuid(people.meena.uuid)).toEqual({ patient: people.meena })
    await expect(store.createPatient(withPhoto)).rejects.toMatchObject({ code: 'full' })

    // Room to begin the files of another database, but not to finish them.
    const { usage } = await devTools.send('Storage.getUsageAndQuota', { origin })
    await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + 1000 })
    await expect(store.initSchema('Another_db')).rejects.toMatchObject({ code: 'full' })
    await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 })
    // The database that could not be finished must not have harmed the first.
    expect(await countOf(await openStore(page), 'mee')).toBe(1)

    // Without a size the override is lifted and the browser's usual quota holds again.
    await devTools.send('Storage.overrideQuotaForOrigin', { origin })
    await store.createPatient({ patient: people.meera })
    // The same name that failed for lack of room must now open, so nothing half made may stand in
    // its way.
    await store.createPatient({ patient: people.samir }, await store.initSchema('Another_db'))
    expect(await countOf(store, 'mee')).toBe(2)
  }

  test('in an ordinary window', async ({ startBrowser }) => fillAndClear(await startBrowser().connect()))
  // The context that the test runner gives keeps its files in no profile on the disk.
  test('in a private window, whose files tell it in another way', ({ context }) => fillAndClear(context))
})

/**
 * Runs in the store's worker: lets a commit write some pages of the patient database, and hangs. A file of the pool
 * begins with its name.
 */
const HANG_IN_COMMIT = `{
  const { write } = FileSystemSyncAccessHandle.prototype
  const name = new Uint8Array(11)
  let pages = 0
  FileSystemSyncAccessHandle.prototype.write = function (...args) {
    this.read(name, { at: 0 })
    if (String.fromCharCode(...name) === '/Zanvik.db\\0' && ++pages > 30) {
      console.log('Half written')
      for (;;);
    }
    return write.apply(this, args)
  }
}`

test('a browser that is killed while a database is half written keeps all that was answered, and nothing of the rest', async ({
  startBrowser,
}) => {
  const before = patientsNamed('Tara', 40)
  const killed = startBrowser()
  const page = await (await killed.connect()).newPage()
  const store = await openStore(page)
  for (const patient of before) await store.createPatient({ patient })
  // Put in place only now, so that the forty patients before were stored unhindered. It changes
  // the worker's own file handles, which the page can't reach.
  await page.workers()[0]?.evaluate(HANG_IN_COMMIT)
  // Listens before the write begins, or the message could be missed.
  const halfWritten = page.waitForEvent('console', message => message.text() === 'Half written')
  // The same uuids under another name, so that a commit stored in part would show as changed
  // patients and not only as additional ones.
  const renamed = before.map(({ uuid }) => aPatient({ uuid, givenName: 'Uma' }))
  // 240 writes in one group, so that the commit has well over the thirty pages after which it
  // hangs. The expectation is attached at once, because the promise fails as soon as the browser
  // is killed.
  const unanswered = expect(store.writeGroup(creating([...renamed, ...patientsNamed('Uma', 200)]))).rejects.toThrow()
  await halfWritten
  await killed.kill()
  await unanswered

  const reopened = await openStore(await (await startBrowser().connect()).newPage())
  for (const patient of before) expect(await reopened.getPatientByUuid(patient.uuid)).toEqual({ patient })
  // All 40 old names and none of the new: a mixture such as 39 and 1 would mean that half a commit
  // was kept.
  expect([await countOf(reopened, 'tara'), await countOf(reopened, 'uma')]).toEqual([40, 0])
  // The recovered database must take writes as well. The 40 patients change their names, so the
  // counts swap.
  await reopened.writeGroup(creating(renamed))
  expect([await countOf(reopened, 'tara'), await countOf(reopened, 'uma')]).toEqual([0, 40])
})

test('a tablet whose web view is killed keeps all that was answered', async ({ startBrowser }) => {
  // The value tells which tablet is calling. Both browsers must send the same one, or the second
  // would get the databases of another tablet.
  const tablet = { name: 'tablet', value: generateUuid(), url: served.address }
  const openOn = async (browser: Browser) => {
    const context = await browser.connect()
    // Has to be set before the page is opened, so that its first request already carries it.
    await context.addCookies([tablet])
    return opened(await storeInPage(await context.newPage(), served.address, 'androidDbService'))
  }
  const patients = patientsNamed('Tara', 5)
  const killed = startBrowser()
  const store = await openOn(killed)
  for (const patient of patients) await store.createPatient({ patient })
  await killed.kill()

  const reopened = await openOn(startBrowser())
  for (const patient of patients) expect(await reopened.getPatientByUuid(patient.uuid)).toEqual({ patient })
  expect(await countOf(reopened, 'tara')).toBe(5)
})

test('the push queue is there after every later start when the battery has died in the middle of a write', async ({
  profile,
  startBrowser,
}) => {
  // One start of the browser: queues a single event, with nothing else to save beside it, and
  // answers how many events then wait.
  const startAndSave = async (encounterUuid: string) => {
    const browser = startBrowser()
    const page = await (await browser.connect()).newPage()
    await page.goto(served.address)
    const event = JSON.stringify({ type: 'encounter', encounterUuid, dbName: 'Zanvik' })
    const count = await page.evaluate(`eventQueue.saveAndQueue(${event}, async () => {}).then(eventQueue.getCount)`)
    // Closed in an orderly way, so the only damage to the files is what the test adds itself.
    await browser.close()
    return count
  }
  expect(await startAndSave('before')).toBe(1)
  // Read while no browser runs, since the names of these files are the browser's own choice and
  // can't be known beforehand.
  const files = readdirSync(profile, { recursive: true, encoding: 'utf8' })
  const log = files.find(name => /IndexedDB.*\.log$/.test(name)) ?? ''
  // The head of an entry of 255 bytes, and the first of these.
  appendFileSync(join(profile, log), Uint8Array.of(1, 2, 3, 4, 255, 0, 1, 1))
  // The starts run one after the other. 2 shows that the event from before the damage is still
  // there; 3 shows that the one written after it also outlasts another start.
  expect([await startAndSave('after'), await startAndSave('on the next day')]).toEqual([2, 3])
})
