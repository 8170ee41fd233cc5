/** Every address opens for whoever may go there, and for nobody else, whoever has used the device before. */
import type { Page } from '@playwright/test'
import { expectPatientList } from '../clinicalSteps'
import { expect, test } from '../sandbox'
import { logIn, logOut } from '../steps'
import { tourSetUp } from './setUp'
import { type Stop, stopsOf } from './stops'
import { Tour } from './tour'

test.use({ patients: 12 })
test.describe.configure({ timeout: 900_000 })

const ORDERING = /\.(orders|investigation|treatment\.page)$/
const USERS = [
  { name: 'clerk', password: 'Clerk123', isRefused: ({ page }: Stop) => page === 'clinical' },
  { name: 'nurse', password: 'Nurse123', isRefused: ({ state }: Stop) => ORDERING.test(state) },
  { name: 'doctor', password: 'Doctor123', isRefused: () => false },
]

const logInAs = (page: Page, { name, password }: (typeof USERS)[number]) => logIn(page, name, password)

/** Another name of the configuration, which the hospital doesn't have, must not open more. */
const underAnotherName = (stops: readonly Stop[]) =>
  stops
    .filter(({ state }) => ORDERING.test(state))
    .map(stop => ({ ...stop, address: stop.address.replace('default', 'other'), variant: 'other' }))

async function expectOffersToOpen(page: Page) {
  await expect(page.getByRole('link', { name: 'Registration' })).toBeVisible()
  const offered = await page
    .locator('main a[href*="index.html"]')
    .evaluateAll(links => links.map(link => (link as HTMLAnchorElement).href))
  expect(offered).not.toEqual([])
  for (const address of offered) {
    await page.goto(address)
    await expect(page.locator('main')).toBeVisible()
    expect(page.url()).toBe(address)
  }
}

test('on a device a page or board opens only for those who may use it', async ({ page, sandbox }) => {
  const tour = new Tour(page, sandbox, 'browser app')
  await tour.begin()
  await tourSetUp(tour)
  const isLasting = ({ devicesSay, leadsTo, state }: Stop) =>
    !leadsTo && devicesSay !== 'LOAD_NOT_ON_DEVICE_KEY' && !['login', 'error'].includes(state)
  const stops = stopsOf('browser app').filter(isLasting)
  const launcher = `${tour.root}home/index.html#/dashboard`
  for (const user of USERS) {
    await page.goto(launcher)
    await logOut(page)
    await logInAs(page, user)
    await expect(page.getByRole('link', { name: 'Registration' })).toBeVisible()
    const ends: string[] = []
    const due: string[] = []
    for (const stop of [...stops, ...underAnotherName(stops)]) {
      const address = tour.addressOf(stop)
      const leadsTo = user.isRefused(stop) ? /home\/index.html#\/dashboard$/ : undefined
      await tour.open({ ...stop, leadsTo }, `as ${user.name}`, { afresh: true })
      ends.push(`${stop.state}: ${page.url().split('?')[0]}`)
      due.push(`${stop.state}: ${user.isRefused(stop) ? launcher : address}`)
    }
    expect(ends, user.name).toEqual(due)
    await page.goto(launcher)
    await expectOffersToOpen(page)
    await page.goto(launcher)
  }
})

test('the online client, which has no launcher, says why a page or board stays closed', async ({ page, sandbox }) => {
  const tour = new Tour(page, sandbox, 'online client')
  await tour.begin()
  const [clerk, nurse] = USERS as [(typeof USERS)[0], (typeof USERS)[0]]
  await page.goto(`${tour.root}home/index.html`)
  await logInAs(page, clerk)
  await expect(page.getByText('Your account may not use this app.')).toBeVisible()
  expect(sandbox.server.hospital.sessions.size).toBe(0)
  await logInAs(page, nurse)
  await expectPatientList(page)
  const boards = stopsOf('online client').filter(nurse.isRefused)
  for (const stop of [...boards, ...underAnotherName(boards)]) {
    await tour.open(stop, 'as nurse', { afresh: true })
    await expect(page.getByText('Your account may not open this page.')).toBeVisible()
    await expect(page).toHaveURL(/\/patient\/search$/)
  }
  await tour.open(stopsOf('online client').find(({ state }) => state.endsWith('.diagnosis')) as Stop, 'as nurse')
  await page.evaluate(() => window.location.assign(window.location.hash.replace('diagnosis', 'orders')))
  await expect(page.getByText('Your account may not open this page.')).toBeVisible()
  await expect(page).toHaveURL(/diagnosis/)
})
