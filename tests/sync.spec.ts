import assert from 'node:assert/strict'
import type { Page } from '@playwright/test'
import type { SandboxServer } from '../sandbox/server'
import { type DevicePlatform, platforms } from './platforms'
import { expect, type Sandbox, test } from './sandbox'
import { expectStatus, logIn, reachLauncher } from './steps'

/** As the sample configuration sets it. */
const INTERVAL = 300_000

async function setUp(page: Page, platform: DevicePlatform, sandbox: Sandbox) {
  await page.clock.install()
  await page.goto(platform.firstPage(sandbox))
  await platform.unpack(page)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
  await expectStatus(page, 'Data Synced Successfully')
  sandbox.server.journal.clear()
}

/** The places, among all requests, of the first one to each of these paths; -1 where there was none. */
const firstRequests = ({ journal }: SandboxServer, ...paths: string[]) =>
  paths.map(part => journal.requests.findIndex(({ path }) => path.includes(part)))

/** Lets the time until the periodic job's next run go by, and waits for the end of that run. */
async function nextRun(page: Page) {
  const outcome = () => page.evaluate(() => localStorage.getItem('syncOutcome'))
  const last = await outcome()
  await page.clock.fastForward(INTERVAL)
  await expect.poll(outcome).not.toBe(last)
  await expect.poll(outcome, { timeout: 30_000 }).toContain('endedAt')
}

async function goThroughStages(page: Page, server: SandboxServer) {
  const { patients, population } = server.hospital
  const patient = patients.find(population.uuidAt(0))
  assert(patient)
  server.hospital.changePatient(patient)
  await page.evaluate(() => reportError(new TypeError('dose is undefined')))
  await page.getByRole('button', { name: 'OK' }).click()

  const reconnect = server.faults.add({ request: '/offlineMetadata.json', cut: true })
  await nextRun(page)
  await expectStatus(page, 'Sync Pending')
  expect(firstRequests(server, '/log/', 'home.json')).toEqual([-1, -1])

  reconnect()
  server.journal.clear()
  const goOn = server.faults.hold('*/events/patient')
  await page.clock.fastForward(INTERVAL)
  await expectStatus(page, 'Sync in Progress...')
  goOn()
  await expectStatus(page, 'Data Synced Successfully')
  const steps = firstRequests(
    server,
    'offlineMetadata',
    '/log/',
    'home.json',
    'identifiertype',
    '/events/patient',
    `/patient/${patient.uuid}`,
  )
  expect([steps.includes(-1), steps]).toEqual([false, steps.toSorted((one, other) => one - other)])
  expect(server.journal.requests.filter(({ path }) => path.includes('offlineMetadata'))).toHaveLength(1)
  expect(server.journal.sentTo('/log/')).toMatchObject([
    { body: { stackTrace: expect.stringContaining('dose is undefined') } },
  ])
}

async function meetUpdates(page: Page, server: SandboxServer, isTablet: boolean) {
  const announce = (...compatibleVersions: number[]) => {
    const addresses = {
      latestAndroidAppUrl: 'https://clinic.example/zanvik-0.9.apk',
      latestChromeAppUrl: 'https://clinic.example/new',
    }
    server.faults.clear()
    server.faults.add({ request: '/offlineMetadata.json', status: 200, body: { ...addresses, compatibleVersions } })
    server.journal.clear()
  }
  const button = page.getByRole('banner').getByRole('button', { name: 'Update' })
  const dialog = page.getByRole('dialog', { name: 'App requires an update' })
  await expect(button).toBeHidden()

  announce(0.89, 0.9)
  await nextRun(page)
  await expect(button).toBeVisible()
  await expectStatus(page, 'Data Synced Successfully')
  await expect(dialog).toBeHidden()

  announce(0.9)
  await nextRun(page)
  await nextRun(page)
  await expect(dialog).toHaveCount(1)
  expect(firstRequests(server, 'home.json', '/events/')).toEqual([-1, -1])
  await dialog.getByRole('button', { name: 'Close' }).click()
  await expect(page.getByText('press Update at the top')).toBeVisible()

  await page.goto(new URL('#/errorLog', page.url()).href)
  await nextRun(page)
  if (isTablet) {
    await dialog.getByRole('button', { name: 'Update' }).click()
    await expect(dialog).toBeHidden()
    await page.getByRole('link', { name: 'Home' }).click()
    await nextRun(page)
    await expectStatus(page, 'Data Synced Successfully')
    await expect(button).toBeHidden()
  } else {
    await expect(dialog.getByRole('link', { name: 'link' })).toHaveAttribute('href', 'https://clinic.example/new')
    await page.keyboard.press('Escape')
    await page.getByRole('link', { name: 'Home' }).click()
    await button.click()
    await expect(dialog).toContainText('Please download the app from link')
  }
}

for (const platform of platforms) {
  test(`${platform.name}: the periodic job`, async ({ page, sandbox }) => {
    test.slow()
    await setUp(page, platform, sandbox)
    await test.step('waits without a network, then checks the version, sends and downloads', () =>
      goThroughStages(page, sandbox.server))
    await test.step('offers an update, and stops at a compulsory one on every screen', () =>
      meetUpdates(page, sandbox.server, platform.name === 'tablet'))
  })
}
