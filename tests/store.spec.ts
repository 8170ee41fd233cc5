import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, expect, type Page, test } from '@playwright/test'
import { storeCases } from '../app/common/offline/store/storeCases'
import { anEncounter, aPatient, people } from '../app/common/records/testRecords'
import { generateUuid } from '../app/common/util/uuid'
import { serveStore } from '../sandbox/store/serve'
import { storeInPage } from '../sandbox/store/storeInPage'
import { findChromium, QUIET } from '../tools/chromium'

test.describe.configure({ mode: 'default' })

let served: Awaited<ReturnType<typeof serveStore>>
test.beforeAll(async () => {
  served = await serveStore()
})
test.afterAll(() => served.close())

async function openStore(page: Page, database = 'Zanvik') {
  const store = await storeInPage(page, served.address)
  store.init(await store.initSchema(database))
  return store
}

for (const face of ['offlineDbService', 'androidDbService'] as const) {
  test(`${face} does in the browser what it does in memory`, async ({ page }) => {
    await page.addInitScript(() => localStorage.setItem('initialSyncStatus', '{"Zanvik":{"synced":"complete"}}'))
    const store = await storeInPage(page, served.address, face)
    for (const [title, check] of Object.entries(storeCases)) {
      await test.step(title, async () => {
        const database = await store.initSchema(generateUuid())
        await store.init(database)
        await check(store, expect, database)
      })
    }
  })
}

test('two windows read and write in turns', async ({ context }) => {
  const [first, second] = [await openStore(await context.newPage()), await openStore(await context.newPage())]
  const write = async (store: typeof first, patients: number) => {
    for (let count = 0; count < patients; count++) await store.createPatient({ patient: aPatient() })
  }
  await Promise.all([write(first, 30), write(second, 30)])
  for (const store of [first, second]) {
    const pages = await Promise.all([0, 50].map(startIndex => store.search({ q: 'asha', startIndex })))
    expect(pages.map(({ data }) => data.pageOfResults.length)).toEqual(expect.arrayContaining([50]))
  }
  await first.insertEncounterData(anEncounter())
  expect(await second.getEncountersByPatientUuid(people.meena.uuid)).toHaveLength(1)
})

test('a window that closes in the middle of its work leaves the store to the others', async ({ context }) => {
  const closing = await context.newPage()
  const store = await openStore(closing)
  const work = Array.from({ length: 200 }, () => store.createPatient({ patient: aPatient() }).catch(() => undefined))
  await work[20]
  await closing.close()
  const other = await openStore(await context.newPage())
  expect((await other.search({ q: '' })).data.pageOfResults.length).toBeGreaterThan(20)
  await Promise.all(work)
})

test('a full disk refuses a write with a clear reason, keeps what was there and goes on reading', async ({ page, context }) => {
  const store = await openStore(page)
  await store.createPatient({ patient: people.meena })
  const devTools = await context.newCDPSession(page)
  const { origin } = new URL(served.address)
  const { usage } = await devTools.send('Storage.getUsageAndQuota', { origin })
  await devTools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + 100_000 })
  const photo = 'x'.repeat(3_000_000)
  await expect(store.createPatient({ patient: people.meera, image: photo })).rejects.toMatchObject({ code: 'full' })
  expect(await store.getPatientByUuid(people.meena.uuid)).toEqual({ patient: people.meena })
  expect((await store.search({ q: 'mee' })).data.pageOfResults).toHaveLength(1)
  await devTools.send('Storage.overrideQuotaForOrigin', { origin })
  await store.createPatient({ patient: people.meera, image: photo })
  expect((await store.search({ q: 'mee' })).data.pageOfResults).toHaveLength(2)
})

/** A browser with a profile that outlives it. */
async function startBrowser(profile: string): Promise<{ process: ChildProcess; page: Page }> {
  const options = ['--headless=new', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`, ...QUIET]
  const process = spawn(findChromium() ?? '', options, { detached: true, stdio: ['ignore', 'ignore', 'pipe'] })
  const address = await new Promise<string>(found => {
    process.stderr?.on('data', text => {
      const [, url] = /listening on (ws:\S+)/.exec(String(text)) ?? []
      if (url) found(url)
    })
  })
  const browser = await chromium.connectOverCDP(address)
  const page = await browser.contexts()[0]?.newPage()
  if (!page) throw new Error('The browser has no window')
  return { process, page }
}
const kill = ({ pid = 0 }: ChildProcess) => process.kill(-pid, 'SIGKILL')

test('everything that was stored is there after the browser was killed', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'store-'))
  const stored: string[] = []
  for (const round of [1, 2, 3]) {
    const browser = await startBrowser(profile)
    const store = await openStore(browser.page)
    const found = await Promise.all(stored.map(uuid => store.getPatientByUuid(uuid)))
    expect(found.every(Boolean)).toBe(true)
    const work = Array.from({ length: 100 }, async () => {
      const patient = aPatient()
      await store.createPatient({ patient })
      stored.push(patient.uuid)
    })
    await work[round * 20]
    kill(browser.process)
    await Promise.allSettled(work)
  }
  expect(stored.length).toBeGreaterThan(120)
})
