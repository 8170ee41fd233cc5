import type { Page } from '@playwright/test'
import { expectPatientList, reachPatientList } from './clinicalSteps'
import { BUILDS, stopsOf } from './everyState/stops'
import { Tour } from './everyState/tour'
import { platforms } from './platforms'
import { press } from './roles'
import { expect, type Sandbox, test } from './sandbox'
import { expectLauncher, logIn, logOut, loseServer, reachLauncher } from './steps'

// Most of these set a new device up first, which takes its time on a busy machine.
test.slow()

test('a nurse logs in, and again when the server has ended the session', async ({ page, sandbox }) => {
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'wrong')
  await expect(page.getByText('The user name or the password is wrong')).toBeVisible()
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)

  sandbox.server.hospital.sessions.clear()
  await page.getByRole('button', { name: 'Sync' }).click()
  await expect(page).toHaveURL(/#\/login$/)
  await logIn(page, 'nurse', 'Nurse123')
  await expectLauncher(page)
})

test('without the server the nurse gets in again, and nobody else, whoever has used the online client', async ({
  page,
  sandbox,
}) => {
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
  await reachPatientList(page, sandbox, 'online')

  loseServer(sandbox.server)
  await page.goto(sandbox.address)
  await logIn(page, 'doctor', 'Doctor123')
  const refusal = page.getByRole('alert').filter({ hasText: /\S/ })
  await expect(refusal).toHaveText(/^The server could not be reached. Without it, only the person/)
  await logIn(page, 'Nurse', 'Nurse123')
  await expectLauncher(page)
})

test('in the online client the next person gets in after one who may not have what the first screen needs', async ({
  page,
  sandbox,
}) => {
  const body = { error: { message: 'Privileges required: Get Order Types' } }
  const allow = sandbox.server.faults.add({ request: '*/ordertype', status: 403, body })
  await page.goto(`${sandbox.address}/online/home/index.html`)
  await logIn(page, 'nurse', 'Nurse123')
  await expect(page.getByText('Privileges required: Get Order Types')).toBeVisible()
  await page.getByRole('button', { name: 'Log out' }).click()
  allow()
  await logIn(page, 'doctor', 'Doctor123')
  await expectPatientList(page)
})

const expectLogin = (page: Page) => expect(page.getByLabel('User name')).toBeVisible()

const pressLogOut = async (page: Page) => {
  if (await page.getByRole('button', { name: 'Account' }).isVisible()) await press(page, 'Account')
  await press(page, 'Log out')
}

const ENDINGS = {
  'a logout': pressLogOut,
  'a logout without a network': async (page: Page, { server }: Sandbox, isOnDevice: boolean) => {
    const findServer = loseServer(server)
    await pressLogOut(page)
    await expect(page).toHaveURL(/#\/login$/)
    // The online client can't show its login without the server.
    if (isOnDevice) await expectLogin(page)
    else await expect(page.getByText('This page could not be opened.')).toBeVisible()
    for (const find of findServer) find()
    if (!isOnDevice) await press(page, 'Try again')
  },
  'the end of the session at the server': async (page: Page, { server }: Sandbox) => {
    server.hospital.sessions.clear()
    // What the page was still asking for may have led to the login before anybody could press.
    const asking = page.getByRole('button', { name: /^(Sync|On the wards)/ })
    await asking.click({ timeout: 10_000 }).catch(() => undefined)
    await expect(page.getByText('Your session has ended. Please log in again.')).toBeVisible()
  },
}

for (const build of BUILDS) {
  test(`however a login on the ${build} has ended, neither Back nor any address leads past the next one`, async ({
    page,
    sandbox,
  }) => {
    test.setTimeout(900_000)
    const tour = new Tour(page, sandbox, build)
    await tour.begin()
    const platform = platforms.find(({ name }) => name === build)
    await reachPatientList(page, sandbox, platform ?? 'online')
    const home = `${tour.root}home/index.html`
    const expectHome = () => (tour.isOnDevice ? expectLauncher(page) : expectPatientList(page))
    // What the set-up says of a failure tells nothing of anybody.
    const stops = stopsOf(build).filter(({ state }) => state !== 'error')
    const ofEachPage = stops.filter(({ page }, place) => stops.findIndex(stop => stop.page === page) === place)

    for (const [ending, end] of Object.entries(ENDINGS)) {
      await test.step(ending, async () => {
        await page.goto(home)
        await expectHome()
        await end(page, sandbox, tour.isOnDevice)
        await expectLogin(page)
        await page.goBack()
        await expect(page).toHaveURL(/#\/login$/)
        await expectLogin(page)
        for (const stop of ending.startsWith('a logout') ? ofEachPage : stops) {
          const address = tour.addressOf(stop)
          await page.goto('about:blank')
          await page.goto(address)
          await expect(page, address).toHaveURL(/#\/login$/)
          await expectLogin(page)
        }
        const findServer = tour.isOnDevice ? loseServer(sandbox.server) : []
        await logIn(page, 'doctor', 'Doctor123')
        await expectHome()
        for (const find of findServer) find()
        await page.goto(home)
        await expectHome()
        await pressLogOut(page)
        await logIn(page, 'doctor', 'Doctor123')
        await expectHome()
      })
    }
  })
}

test('a logout ends the work in every window, and a second start of the app in none', async ({
  page,
  context,
  sandbox,
}) => {
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
  const earlier = await page.evaluate(() => navigation.entries().map(({ url }) => url?.split('#')[1]))
  expect(earlier).toEqual(['/dashboard'])

  const other = await context.newPage()
  await other.goto(page.url().replace('#/dashboard', '#/login'))
  await expectLogin(other)
  await page.reload()
  await expectLauncher(page)
  await other.goto(page.url())
  await expectLauncher(other)
  await logOut(page)
  // The address changes first, and then the page loads anew.
  await expectLogin(other)
})

test('a visitor enters a one-time password, after a wrong one and one that has expired', async ({ page, sandbox }) => {
  const enterCode = async (code: string) => {
    await page.getByLabel('One-time password').fill(code)
    await page.getByRole('button', { name: 'Continue' }).click()
  }
  await page.goto(sandbox.address)
  await logIn(page, 'visitor', 'Visitor123')
  await enterCode('000000')
  await expect(page.getByText('This one-time password is wrong')).toBeVisible()
  sandbox.server.hospital.expireOneTimePasswords()
  await enterCode('123456')
  await expect(page.getByText('The one-time password has expired')).toBeVisible()

  await logIn(page, 'visitor', 'Visitor123')
  await page.getByRole('button', { name: 'Send a new one-time password' }).click()
  await expect(page.getByText('A new one-time password has been sent')).toBeVisible()
  await enterCode('123456')
  await reachLauncher(page)
})

test('the language changes while the page runs, and stays for the next page', async ({ page, sandbox }) => {
  await page.goto(sandbox.address)
  await page.getByLabel('User name').fill('nurse')
  await page.getByLabel('Language').selectOption('fr')
  await expect(page.getByRole('heading', { name: 'Connexion' })).toBeVisible()
  await expect(page.getByLabel('Nom d’utilisateur')).toHaveValue('nurse')
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Connexion' })).toBeVisible()
  await expect(page.locator('html')).toHaveAttribute('lang', 'fr')
})

test('exceptions are told once, and the server hears of one at a time from each screen', async ({ page, sandbox }) => {
  const reports = () =>
    sandbox.server.journal.sentTo('/log/').map(({ body }) => /TypeError: [\w ]+/.exec(JSON.stringify(body))?.[0])
  /** A report is written in the background, so it goes with the first synchronisation that begins after that. */
  const syncUntilSent = (count: number) =>
    expect(async () => {
      await page.getByRole('button', { name: 'Sync' }).click()
      await expect(page.getByRole('button', { name: 'Sync' })).toBeEnabled()
      expect(reports().length).toBeGreaterThanOrEqual(count)
    }).toPass()
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)

  await page.evaluate(() => {
    setTimeout(() => {
      throw new TypeError('dose is undefined')
    })
    void Promise.reject(new TypeError('dose is undefined'))
  })
  await expect(page.getByText('TypeError: dose is undefined')).toHaveCount(1)
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(page.getByText('TypeError')).toHaveCount(0)
  await syncUntilSent(1)
  expect(reports()).toEqual(['TypeError: dose is undefined'])

  await page.evaluate(() => void Promise.reject(new TypeError('bed is undefined')))
  await syncUntilSent(2)
  expect(reports()).toEqual(['TypeError: dose is undefined', 'TypeError: bed is undefined'])
  await expectLauncher(page)
})
