/** What only the installed browser app has: its service worker, and its removal. */
import type { Page } from '@playwright/test'
import { expect, test } from './sandbox'
import { expectLauncher, logIn, reachLauncher } from './steps'

/** Everything that the app's origin has on the device. */
const keptOnDevice = (page: Page) =>
  page.evaluate(async () => {
    const files: string[] = []
    // Lists the top level of the origin's private file system. A folder there counts as one name.
    for await (const name of (await navigator.storage.getDirectory()).keys()) files.push(name)
    // With no cookies the split would leave one empty entry, which the filter drops, so that each
    // kind is an empty list when nothing is left. Cookies marked HttpOnly do not show here.
    return {
      files,
      databases: (await indexedDB.databases()).map(({ name }) => name),
      caches: await caches.keys(),
      entries: [...Object.keys(localStorage), ...Object.keys(sessionStorage)],
      cookies: document.cookie.split('; ').filter(Boolean),
      workers: (await navigator.serviceWorker.getRegistrations()).map(({ scope }) => scope),
    }
  })

async function deleteApp(page: Page, answer: 'accept' | 'dismiss') {
  // The answer is the name of the dialog's method to call. It has to be arranged before the click,
  // as Playwright dismisses a dialog that nobody listens for, and it serves for one dialog only.
  page.once('dialog', question => question[answer]())
  await page.getByRole('button', { name: 'Account' }).click()
  await page.getByRole('button', { name: 'Delete app and data' }).click()
}

test.slow()

test('an installation that breaks off is tried again; a second tab gives way; a server that hangs holds nobody up', async ({
  context,
  page,
  sandbox,
}) => {
  const { faults } = sandbox.server
  const mend = faults.add({ request: '*.wasm', status: 500 })
  await page.goto(sandbox.address)
  await expect(page.getByText('The app could not be loaded completely')).toBeVisible()
  mend()
  await page.getByRole('button', { name: 'Try again' }).click()
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)

  const second = await context.newPage()
  // The alert stops the page until it is answered, so the test waits for it and for the navigation
  // together, and asks of the navigation no more than that it begins.
  const [alert] = await Promise.all([
    second.waitForEvent('dialog'),
    second.goto(sandbox.address, { waitUntil: 'commit' }),
  ])
  expect(alert.message()).toBe('close the other tabs')
  await alert.accept()
  await expect(second.getByText('The app is open in another tab')).toBeVisible()
  // With the first tab gone, the second is the only one and may go on.
  await page.close()

  // Nothing lets these requests go, so the second tab must reach the launcher while the server
  // owes it every answer.
  faults.hold('*')
  await second.getByRole('button', { name: 'Try again' }).click()
  await logIn(second, 'nurse', 'Nurse123')
  await expectLauncher(second)
})

test('the browser can install the app, and is asked to keep its records when the disk runs low', async ({
  context,
  page,
  sandbox,
}) => {
  // Runs before the scripts of the page and notes the call instead of making it. The note is kept
  // in sessionStorage because that outlasts a change of page in the same tab.
  await context.addInitScript("navigator.storage.persist = () => sessionStorage.setItem('askedToKeep', 'yes')")
  await page.goto(sandbox.address)
  // As long as the installation takes.
  await page.getByLabel('User name').waitFor()
  expect(await page.evaluate(() => sessionStorage.getItem('askedToKeep'))).toBe('yes')

  const browser = await context.newCDPSession(page)
  const { errors, data = '{}', url } = await browser.send('Page.getAppManifest')
  expect(errors).toEqual([])
  const { start_url, icons } = JSON.parse(data)
  // Addresses in a manifest count from the manifest's own address, not from that of the page.
  for (const named of [start_url, icons[0].src]) await expect(await page.request.get(new URL(named, url).href)).toBeOK()
})

test('the service worker, which the browser ends when it has nothing to do, starts for files but not for what is asked of the server', async ({
  context,
  page,
  sandbox,
}) => {
  await page.goto(sandbox.address)
  await page.getByLabel('User name').waitFor()
  const browser = await context.newCDPSession(page)
  const states: string[] = []
  // Listens before the reports are switched on, so that none is missed.
  browser.on('ServiceWorker.workerVersionUpdated', ({ versions }) =>
    states.push(...versions.map(({ runningStatus }) => runningStatus)),
  )
  await browser.send('ServiceWorker.enable')
  await browser.send('ServiceWorker.stopAllWorkers')
  await expect.poll(() => states.at(-1)).toBe('stopped')
  // Forgets the stop, so that what is found below was caused by the two requests.
  states.length = 0
  const ask = (address: string) => page.evaluate(async address => (await fetch(address)).ok, address)
  expect(await ask('/openmrs/ws/rest/v1/session')).toBe(true)
  // No waiting is needed here: a worker that had to handle the request would have started before
  // its answer came.
  expect(states).toEqual([])
  expect(await ask('index.html')).toBe(true)
  await expect.poll(() => states.at(-1)).toBe('running')
})

test('deleting the app leaves nothing on the device, also without a server and in the middle of a synchronisation', async ({
  context,
  page,
  sandbox,
}) => {
  await page.goto(sandbox.address)
  await logIn(page, 'nurse', 'Nurse123')
  await reachLauncher(page)
  await deleteApp(page, 'dismiss')
  // The address alone must not lead to the farewell screen while the app is still there.
  await page.goto(new URL('#/uninstalled', page.url()).href)
  await expect(page).toHaveURL(/#\/dashboard$/)
  const before = await keptOnDevice(page)
  // Each kind must hold something now, or its being empty at the end would prove nothing.
  expect(Object.entries(before).filter(([, kept]) => kept.length === 0)).toEqual([])

  const other = await context.newPage()
  await other.goto(page.url())
  await expectLauncher(other)
  // Holds the synchronisation in its middle. The deletion is tried only when the journal shows
  // that its request has arrived.
  sandbox.server.faults.hold('*')
  sandbox.server.journal.clear()
  await page.getByRole('button', { name: 'Sync' }).click()
  await expect
    .poll(() => sandbox.server.journal.requests.some(({ path }) => path.includes('offlineMetadata')))
    .toBe(true)
  await deleteApp(page, 'accept')
  await expect(page.getByText('Close its other windows, then try again.')).toBeVisible()
  // The other window stands in the way, so files, databases and caches must be as before. The
  // remaining kinds are not compared.
  expect(await keptOnDevice(page)).toMatchObject({
    files: before.files,
    databases: before.databases,
    caches: before.caches,
  })

  // After the failed attempt the app has to be usable again, and the farewell screen closed to it.
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expectLauncher(page)
  await page.goto(new URL('#/uninstalled', page.url()).href)
  await expect(page).toHaveURL(/#\/dashboard$/)
  await deleteApp(page, 'accept')
  await expect(page.getByText('Close its other windows, then try again.')).toBeVisible()

  await other.close()
  // From here on the deletion has to manage without a server.
  await sandbox.server.close()
  page.once('dialog', dialog => dialog.accept())
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('The app has been deleted from this device.')).toBeVisible()
  await page.keyboard.press('Escape')
  // Changes only the part after the #, so the page needs no server for it. The deleted app must
  // not offer its login again.
  await page.goto(new URL('#/login', page.url()).href)
  await expect(page).toHaveURL(/#\/uninstalled$/)
  await expect(page.getByText('The app has been deleted from this device.')).toBeVisible()
  expect(await keptOnDevice(page)).toEqual({
    files: [],
    databases: [],
    caches: [],
    entries: [],
    cookies: [],
    workers: [],
  })
})

test('a new version waits while the app is open, and takes the place of the old one at the next start', async ({
  context,
  page,
  sandbox,
}) => {
  const versions = async (of: Page) => (await of.evaluate(() => caches.keys())).filter(name => name.startsWith('files'))
  await page.goto(sandbox.address)
  await page.getByLabel('User name').waitFor()
  // The void keeps the registration in the page, as only plain values can be handed back to the
  // test.
  await page.evaluate(async () => void (await navigator.serviceWorker.ready))
  // A page that was loaded before its worker existed is not under its control unless the worker
  // claims it. Loading it again settles that.
  await page.reload()
  const [old = ''] = await versions(page)

  const script = await (await fetch(`${sandbox.address}/service-worker.js`)).text()
  // The cache is named 'files' and a version: for 'files abc' the script has abc replaced by next,
  // and its worker should fill 'files next'.
  const body = script.replace(old.replace('files ', ''), 'next')
  sandbox.server.faults.add({
    request: '/service-worker.js',
    status: 200,
    body,
    headers: { 'Content-Type': 'text/javascript' },
  })
  await page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()))
  await expect
    .poll(() => page.evaluate(async () => (await navigator.serviceWorker.ready).waiting?.state))
    .toBe('installed')
  // Both versions lie side by side as long as the old one is in use.
  expect(await versions(page)).toEqual([old, 'files next'])

  // The browser itself changes them only when no tab is left, and here one always is.
  const again = await context.newPage()
  // Answers each alert of this tab, which would otherwise stop it.
  again.on('dialog', alert => alert.accept())
  await again.goto(sandbox.address)
  await expect(again.getByText('The app is open in another tab')).toBeVisible()
  await page.close()
  await again.getByRole('button', { name: 'Try again' }).click()
  await expect(again.getByLabel('User name')).toBeVisible()
  // The old files must be gone as well, and not merely unused.
  expect(await versions(again)).toEqual(['files next'])
})
