/** The way from a new device to the launcher, broken at each of its steps. */
import type { Page } from '@playwright/test'
import type { Fault } from '../sandbox/server/control/faults'
import { platforms } from './platforms'
import { expect, test } from './sandbox'
import { changePassword, expectLauncher, expectStatus, logIn, reachLauncher, synchronise } from './steps'

/** A request of each step. */
const STEPS = {
  firstQuestion: '*/globalproperty',
  configuration: '*/home/home.json',
  locations: '*/v1/location',
  login: '*/session',
  referenceData: '*/identifiertype',
  markers: '*/filter/markers/*',
  records: '*/events/encounter',
  password: 'POST */password',
}
/**
 * What is asked for after a login that succeeded. The tests log in anew for each of these, in this
 * order.
 */
const AFTER_LOGIN = [STEPS.referenceData, STEPS.markers, STEPS.records]

/**
 * The last three fields are what the user reads: in the dialog of the set-up, on the login screen,
 * and when the password is changed.
 */
const TROUBLES: readonly {
  name: string
  fault: Omit<Fault, 'request'>
  setup: string
  login: string
  password: string
}[] = [
  {
    name: 'a missing network',
    fault: { cut: true },
    setup: 'Please ensure minimum network condition',
    login: 'Please ensure minimal connectivity for the first time login',
    password: 'Check the connection, then try again',
  },
  {
    name: 'a failing server',
    fault: { status: 500, body: '' },
    setup: 'Please make sure the server is up',
    login: 'Please ensure the server is up for the first time login',
    password: 'The server has not changed the password',
  },
]

const nurseLogsIn = (page: Page) => logIn(page, 'nurse', 'Nurse123', 'Village Clinic')
const failureDialog = (page: Page) => page.getByRole('dialog').filter({ hasText: 'Initial sync failed' })
/**
 * Only the part after the # changes, so the page that is open stays loaded:
 * home/index.html#/dashboard becomes home/index.html#/changePassword. It has to be called from a
 * page that knows this route.
 */
const openPasswordScreen = (page: Page) => page.goto(new URL('#/changePassword', page.url()).href)

// Each goes through some twenty pages.
test.describe.configure({ timeout: 300_000 })

for (const platform of platforms) {
  for (const trouble of TROUBLES) {
    test(`${platform.name}: ${trouble.name} at each step is told, and the set-up goes on from there`, async ({
      page,
      sandbox,
    }) => {
      const { faults, journal } = sandbox.server
      const spoil = (request: string) => faults.add({ request, ...trouble.fault })
      // Reads the dialog while the trouble lasts, ends the trouble, and only then presses OK, so
      // that the retry meets a working step.
      const readAndRetry = async (mend: () => void, mayHostBeWrong = false) => {
        // The first comes after the installation, however long that takes.
        await failureDialog(page).waitFor()
        await expect(failureDialog(page)).toContainText(trouble.setup)
        await expect(failureDialog(page).getByText('If this address is wrong')).toHaveCount(Number(mayHostBeWrong))
        // Escape must not close the dialog, as its OK button is still needed below.
        await page.keyboard.press('Escape')
        mend()
        // Emptied before OK is pressed, so that the requests counted next are those of the retry.
        journal.clear()
        await failureDialog(page).getByRole('button', { name: 'OK' }).click()
        await expect.poll(async () => journal.requests.length > 0 || page.url().endsWith('#/login')).toBe(true)
      }

      // Both faults stand before the first page opens. Mending the first leaves the second, so the
      // same run stops again one step further on.
      const beforeLogin = [STEPS.firstQuestion, STEPS.locations].map(spoil)
      await page.goto(platform.firstPage(sandbox))
      await platform.unpack(page)
      // Step 0 is the first question. Only there, and only on the tablet, does the dialog say that
      // the address may be wrong; at step 1, the locations, it must not.
      for (const [step, mend] of beforeLogin.entries())
        await readAndRetry(mend, platform.name === 'tablet' && step === 0)

      const mendLogin = spoil(STEPS.login)
      await nurseLogsIn(page)
      await expect(page.getByText(trouble.login)).toBeVisible()
      mendLogin()

      // All three faults are set at once and one is lifted in each round. The failure returns the
      // user to the login, so each round begins there.
      for (const mend of AFTER_LOGIN.map(spoil)) {
        await nurseLogsIn(page)
        await readAndRetry(mend)
      }
      await nurseLogsIn(page)
      await reachLauncher(page)

      // The same request serves the later synchronisation, which reports its failure in the status
      // and not in the dialog.
      const mendDownload = spoil(STEPS.records)
      await synchronise(page, 'Sync Failed, Press sync button to try again')
      mendDownload()
      await synchronise(page, 'Data Synced Successfully')

      const mendPassword = spoil(STEPS.password)
      await openPasswordScreen(page)
      await changePassword(page, 'Nurse123', 'Village456')
      await expect(page.getByText(trouble.password)).toBeVisible()
      mendPassword()
      // The form is sent again without being filled in, so it must have kept what was typed when
      // the server failed.
      await page.getByRole('button', { name: 'Change password' }).click()
      await expect(page.getByText('Your password has been changed.')).toBeVisible()
    })
  }

  test(`${platform.name}: a session that ends at any step leads to the login, which says so`, async ({
    page,
    sandbox,
  }) => {
    const { faults, hospital } = sandbox.server
    const expectSentBack = () => expect(page.getByText('Your session has ended. Please log in again.')).toBeVisible()
    await page.goto(platform.firstPage(sandbox))
    await platform.unpack(page)
    for (const request of AFTER_LOGIN) {
      const isAsked = page.waitForRequest(asked => asked.url().includes(request.replaceAll('*', '')))
      // The sessions are emptied only when the request is on its way. The login itself thus
      // succeeds, and the session ends at exactly this step.
      const mend = faults.add({ request, status: 401, until: isAsked.then(() => hospital.sessions.clear()) })
      // The sentence of the round before stands until the login is left.
      await page.getByLabel('User name').waitFor()
      // The way back to the login may begin before the login step has returned, so both are
      // awaited together. Having seen this navigation, the test knows that the sentence it reads
      // next is a new one.
      await Promise.all([
        page.waitForEvent('framenavigated', frame => frame.url().includes('/offline/')),
        nurseLogsIn(page),
      ])
      await expectSentBack()
      mend()
    }
    await nurseLogsIn(page)
    await reachLauncher(page)

    hospital.sessions.clear()
    await page.getByRole('button', { name: 'Sync' }).click()
    await expectSentBack()
    await nurseLogsIn(page)
    await expectLauncher(page)
    // The synchronisation that met the ended session must not count as done after the new login.
    await expect(page.getByRole('status').filter({ hasText: 'Sync' })).toContainText(/Sync (Failed|Pending)/)
    await synchronise(page, 'Data Synced Successfully')

    await openPasswordScreen(page)
    // The screen is complete before the session ends, so it is the change of the password that
    // finds it gone.
    await expect(page.getByText('Rules for passwords')).toBeVisible()
    hospital.sessions.clear()
    await changePassword(page, 'Nurse123', 'Village456')
    await expectSentBack()
  })

  test(`${platform.name}: a page that is killed at any step goes on when it is opened again`, async ({
    context,
    sandbox,
  }) => {
    const { faults, journal } = sandbox.server
    const open = async (address = platform.firstPage(sandbox)) => {
      const page = await context.newPage()
      // Waits only until the page begins to arrive. Its load event might be held up by the very
      // request that the test holds.
      await page.goto(address, { waitUntil: 'commit' })
      return page
    }
    /** Does what leads up to the request, and closes the page while it waits for the answer. */
    const killAt = async (request: string, leadUp: () => Promise<Page>) => {
      // The request is held before anything leads up to it, and let go only when the page is
      // closed, so that no page receives the answer.
      const release = faults.hold(request)
      journal.clear()
      const page = await leadUp()
      const path = request.replaceAll('*', '')
      const hasCome = () => journal.requests.some(received => received.path.includes(path))
      // The first comes after the installation, however long that takes.
      await expect.poll(hasCome, { timeout: 0 }).toBe(true)
      await page.close()
      release()
    }
    // Returns a function and does nothing yet, because killAt must hold the request first.
    const openAnd = (step: (page: Page) => Promise<unknown>) => async () => {
      const page = await open()
      await step(page)
      return page
    }

    // Only the first round unpacks. The later ones open a new page in the same context and go on
    // from what the killed page had stored.
    await killAt(STEPS.firstQuestion, openAnd(platform.unpack))
    for (const request of [STEPS.configuration, STEPS.locations]) await killAt(request, open)
    for (const request of [STEPS.login, ...AFTER_LOGIN]) await killAt(request, openAnd(nurseLogsIn))

    const launcherAddress = new URL('home/index.html', platform.firstPage(sandbox)).href
    /** The run that is due begins by itself soon, and is kept from ending meanwhile. */
    const openUnsynchronised = async () => {
      const goOn = sandbox.server.faults.hold('/offlineMetadata.json')
      const launcher = await open(launcherAddress)
      await expectStatus(launcher, /Sync Pending|Sync in Progress/)
      goOn()
      return launcher
    }
    // Without its first download the launcher would lead to an empty hospital.
    const page = await open(launcherAddress)
    await reachLauncher(page)
    // Passes on the page once its synchronisation is running, so that killAt closes it in the
    // middle of the download.
    await killAt(STEPS.records, () => synchronise(page, 'Sync in Progress...').then(() => page))
    // A page opened after the kill has to show that work is left, and then finish it.
    await synchronise(await openUnsynchronised(), 'Data Synced Successfully')
  })
}

test('a location whose first download failed gets its own records after another one was set up', async ({
  page,
  sandbox,
}) => {
  const { faults, journal } = sandbox.server
  // Takes the earliest request for records in the journal, so the journal is cleared before
  // another login is examined. With no such request it gives undefined.
  const askedFor = () => journal.requests.find(({ path }) => path.endsWith('/events/encounter'))?.query.filterBy
  const mend = faults.add({ request: STEPS.records, cut: true })
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'Nurse123', 'OPD')
  await failureDialog(page).getByRole('button', { name: 'OK' }).click()
  // Read after the dialog has come, when the request that failed is in the journal.
  const ofOpd = askedFor()

  journal.clear()
  await nurseLogsIn(page)
  await failureDialog(page).getByRole('button', { name: 'OK' }).click()
  // The second location must ask with a filter of its own, or the comparison at the end would say
  // nothing.
  expect(askedFor()).not.toEqual(ofOpd)

  mend()
  journal.clear()
  await logIn(page, 'nurse', 'Nurse123', 'OPD')
  await reachLauncher(page)
  // Back at the first location, the download must use that location's filter again, and not the
  // one left by the set-up in between.
  expect(askedFor()).toEqual(ofOpd)
})
