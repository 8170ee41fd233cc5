/** A release that is copied to the server while devices fetch it, or that a proxy stands in front of. */
import { createHash } from 'node:crypto'
import type { Page } from '@playwright/test'
import type { Fault } from '../sandbox/server/control/faults'
import { addCases, cases } from '../sandbox/server/hospital/cases'
import { openPatient, reachPatientList } from './clinicalSteps'
import { addTemplate, openBoard, openConsultation } from './consultation/steps'
import { expect, type Sandbox, test } from './sandbox'
import { SERVER_PATHS } from './steps'

/**
 * The page that the tests replace most often. Its text is also what tells an old version from a
 * new one in the update test.
 */
const HOME = '/home/index.html'
/**
 * In base64 the 32 bytes of a SHA-256 become 11 groups of four, so a digest has 44 characters. The
 * update test looks for a run of this length in the worker's text.
 */
const digestOf = (text: string) => createHash('sha256').update(text).digest('base64')

/** What may come in the place of a file. */
const wrongAnswers: Readonly<Record<string, (text: string) => Omit<Fault, 'request'>>> = {
  'cut short': text => ({ status: 200, body: text.slice(0, text.length / 2) }),
  'replaced by a page': () => ({ status: 200, body: '<!doctype html><title>Back in five minutes</title>' }),
  missing: () => ({ status: 404 }),
}

/**
 * Wrong pages and right ones are sent with this same type, so that the type cannot give a wrong
 * one away.
 */
const asHtml = { headers: { 'Content-Type': 'text/html; charset=utf-8' } }
const opensLogin = (page: Page) => expect(page.getByRole('button', { name: 'Log in' })).toBeVisible()

/** Starts the app without a network. */
async function startAlone(page: Page, { address, server }: Sandbox) {
  // With everything cut, whatever opens from here has to come from the device. The fault is taken
  // away in the last line, so that the caller has a server again.
  const findServer = server.faults.add({ request: '*', cut: true })
  await page.goto(address)
  await page.waitForURL('**/offline/**')
  // The start ends at an offline page, so home is opened by its own address. The update test then
  // reads the version from the page that this leaves open.
  await page.goto(`${address}${HOME}#/login`)
  await opensLogin(page)
  findServer()
}

// Triples the time limit of the tests in this file, which install the app again and again.
test.slow()

test('an installation in which one file is wrong is tried again, and then opens without a network', async ({
  browser,
  sandbox,
}) => {
  const { faults } = sandbox.server
  const answer = await fetch(sandbox.address + HOME)
  // The page names its script relative to its own folder: of src="../scripts/a.js" the group keeps
  // /scripts/a.js. That path fits both behind the address and into a fault.
  const script = /src="\.\.(\/scripts\/[^"]+)"/.exec(await answer.text())?.[1] ?? ''
  // The right text is needed because the answer that is cut short is made from it.
  const text = await (await fetch(sandbox.address + script)).text()
  for (const [what, wrong] of Object.entries(wrongAnswers)) {
    // A new context has nothing stored, so each wrong answer meets a first installation and not
    // the remains of the round before.
    const context = await browser.newContext()
    const page = await context.newPage()
    // The headers come last and call even the HTML page a script, so the type alone cannot show
    // that the file is wrong.
    const mend = faults.add({ request: script, ...wrong(text), headers: { 'Content-Type': 'text/javascript' } })
    await page.goto(sandbox.address)
    await expect(page.getByText('The app could not be loaded completely'), what).toBeVisible()
    mend()
    await page.getByRole('button', { name: 'Try again' }).click()
    await opensLogin(page)
    // The login would also open from the server. Opening it with all requests cut shows that the
    // second try has stored what the start needs.
    await startAlone(page, sandbox)
    await context.close()
  }
})

test('an update in which one file is wrong leaves the old version, and a later start brings the new one', async ({
  page,
  sandbox,
}) => {
  const { faults } = sandbox.server
  const old = await (await fetch(sandbox.address + HOME)).text()
  // One meta element changes the digest of the page but nothing on the screen, and a locator can
  // count it.
  const next = old.replace('<head>', '<head><meta name="next">')
  const worker = await (await fetch(`${sandbox.address}/service-worker.js`)).text()
  const versionAlone = async () => {
    await startAlone(page, sandbox)
    return (await page.locator('meta[name=next]').count()) ? 'next' : 'old'
  }
  /** As the browser does by itself some time after a start. */
  const update = () =>
    page.evaluate(async () => {
      // update() settles while the new worker is still installing. Its next change of state is to
      // installed or, if the installation fails, to redundant. With no new worker the result is
      // undefined, which none of the expectations accepts.
      const registration = await navigator.serviceWorker.ready
      await registration.update()
      const { installing } = registration
      await new Promise<void>(done => {
        if (!installing) return done()
        installing.onstatechange = () => done()
      })
      return installing?.state
    })

  await page.goto(sandbox.address)
  await opensLogin(page)
  // The browser takes the worker for a new one because its text differs. The digest of the new
  // page replaces that of the old one, and also the first run of 44 characters between a quotation
  // mark and a "|". This fault stays until the end of the test, so all rounds install the same
  // worker.
  faults.add({
    request: '/service-worker.js',
    status: 200,
    body: worker.replace(digestOf(old), digestOf(next)).replace(/(?<=[`'"])[^`'"| ]{44}(?=\|)/, digestOf(next)),
    headers: { 'Content-Type': 'text/javascript' },
  })
  for (const [what, wrong] of Object.entries(wrongAnswers)) {
    const mend = faults.add({ request: HOME, ...wrong(next), ...asHtml })
    // The items are awaited from left to right, so the update is decided before the app starts
    // alone. The name of the wrong answer stands on both sides just to show in a failure which
    // round it was.
    expect([what, await update(), await versionAlone()]).toEqual([what, 'redundant', 'old'])
    mend()
  }
  // The worker is the one that failed before, but now the page fits the digest that it names.
  faults.add({ request: HOME, status: 200, body: next, ...asHtml })
  expect([await update(), await versionAlone()]).toEqual(['installed', 'next'])
})

test('the hospital’s texts and print layouts stay when a page or nothing comes in their place', async ({
  page,
  sandbox,
}) => {
  const layout = '/zanvik_config/openmrs/apps/registration/registrationCardLayout/card.css'
  const texts = '/zanvik_config/openmrs/i18n/home/locale_en.json'
  const card = layout.replace('card.css', 'print.html')
  // Gives true only if there was a copy before and the same one is there after a fetch. A path
  // that was never stored gives false, and does not pass as unchanged.
  const keep = (address: string) =>
    page.evaluate(async path => {
      const kept = async () => (await caches.match(path, { cacheName: 'texts' }))?.text()
      const before = await kept()
      await (await fetch(path)).text()
      // The worker answers at once, and looks for a newer one meanwhile.
      await new Promise(done => setTimeout(done, 300))
      return before !== undefined && (await kept()) === before
    }, address)
  await page.goto(sandbox.address)
  await opensLogin(page)
  for (const answer of [{ status: 404 }, { status: 200, body: '<html>Welcome to our Wi-Fi</html>', ...asHtml }]) {
    const faults = SERVER_PATHS.map(request => sandbox.server.faults.add({ request, ...answer }))
    // The path and the answer are on both sides so that a failure names its case.
    for (const path of [layout, texts, card]) expect([path, answer, await keep(path)]).toEqual([path, answer, true])
    for (const mend of faults) mend()
  }
  sandbox.server.faults.add({ request: card, status: 200, body: '<p>New card</p>', ...asHtml })
  // The counterpart to the loop: a proper new card does replace the stored one within the same
  // wait. Without it, the checks above would also pass if nothing were ever renewed.
  expect(await keep(card)).toBe(false)
})

test('print layouts that didn’t come at the installation come with a later start', async ({ page, sandbox }) => {
  const folder = '/zanvik_config/openmrs/apps/registration/registrationCardLayout/'
  const mend = ['print.html', 'logo.svg'].map(name => sandbox.server.faults.add({ request: folder + name, cut: true }))
  await page.goto(sandbox.address)
  await opensLogin(page)
  // Without a cache name the search goes through all caches. A file that is in none of them gives
  // undefined.
  const kept = () =>
    page.evaluate(
      async paths => (await Promise.all(paths.map(path => caches.match(path)))).map(found => found?.status),
      ['card.css', 'print.html', 'logo.svg'].map(name => folder + name),
    )
  expect(await kept()).toEqual([200, undefined, undefined])
  for (const mended of mend) mended()
  await page.goto(sandbox.address)
  await page.waitForURL('**/home/**')
  await opensLogin(page)
  // The login can be there before the layouts are, so this asks until all three have come.
  await expect.poll(kept).toEqual([200, 200, 200])
})

test('a new print layout comes with all that it names, or the last one stays', async ({ page, sandbox }) => {
  const { faults } = sandbox.server
  const folder = '/zanvik_config/openmrs/apps/registration/registrationCardLayout/'
  const [card, stamp, seal] = ['print.html', 'stamp.html', 'seal.svg'].map(name => folder + name)
  const publish = (request = '', body = '', type = 'text/html', delay = 0) =>
    faults.add({ request, status: 200, body, headers: { 'Content-Type': type }, delay })
  // The catch covers a body that breaks off, which gives null. A fetch that is refused outright
  // still fails the test.
  const ask = (address = '') => page.evaluate(async path => (await fetch(path)).text().catch(() => null), address)
  await page.goto(sandbox.address)
  await opensLogin(page)
  const old = await ask(card)
  const next = `<p>New card</p>{% include './stamp.html' %}`
  publish(card, next)
  const failing = faults.add({ request: stamp ?? '', cut: true })
  await ask(card)
  // Until the stamp has been asked for, the old card would prove nothing, as the new one might not
  // have been looked at yet.
  await expect.poll(() => sandbox.server.journal.requests.some(({ path }) => path === stamp)).toBe(true)
  expect(await ask(card)).toBe(old)
  failing()
  // The stamp may include the card, as nothing forbids it.
  publish(stamp, `<img src="..${seal}">{% if false %}{% include "./print.html" %}{% endif %}`)
  // The seal is named by the stamp and not by the card, so it is found only by reading what the
  // card includes. The delay makes it the last to come.
  publish(seal, '<svg xmlns="http://www.w3.org/2000/svg"/>', 'image/svg+xml', 4000)
  await expect.poll(() => ask(card)).toBe(next)
  faults.clear()
  // From here the three can only come from the device, and a null in place of a text would not
  // pass as a string.
  faults.add({ request: '*', cut: true })
  expect([await ask(card), await ask(stamp), await ask(seal)]).toEqual([next, expect.any(String), expect.any(String)])
})

test('a language that the hospital has added comes for all pages at once', async ({ page, sandbox }) => {
  const texts = (of: string) => `/zanvik_config/openmrs/i18n/${of}/locale_ne.json`
  const ask = (address: string) => page.evaluate(async path => (await fetch(path)).json().catch(() => null), address)
  await page.goto(sandbox.address)
  await opensLogin(page)
  const published = { TITLE_KEY: 'शीर्षक' }
  sandbox.server.faults.add({ request: '*_ne.json', status: 200, body: published })
  expect(await ask(texts('home'))).toEqual(published)
  const kept = (path: string) => page.evaluate(async path => Boolean(await caches.match(path)), path)
  // Only the texts of home were fetched by the page. This looks into the caches without fetching,
  // so it cannot bring the others in itself.
  for (const other of ['clinical', 'registration']) await expect.poll(() => kept(texts(other))).toBe(true)
})

test('a layout that the device has never had does not wait for the pictures that it names', async ({
  page,
  sandbox,
}) => {
  const { faults } = sandbox.server
  const folder = '/zanvik_config/openmrs/apps/registration/newLayout/'
  const text = '<img src="./logo.svg">'
  faults.add({ request: `${folder}print.html`, status: 200, body: text, ...asHtml })
  faults.add({ request: `${folder}logo.svg`, status: 200, body: '<svg/>', delay: 5000 })
  await page.goto(sandbox.address)
  await opensLogin(page)
  expect(await page.evaluate(async path => (await fetch(path)).text(), `${folder}print.html`)).toBe(text)
})

test('a full disk keeps nobody from what the hospital has published since', async ({ context, page, sandbox }) => {
  await page.goto(sandbox.address)
  await opensLogin(page)
  const devTools = await context.newCDPSession(page)
  // The room is taken away after the installation, which needs it. The new file can then be
  // fetched but not stored, and has to reach the page all the same.
  await devTools.send('Storage.overrideQuotaForOrigin', { origin: sandbox.address, quotaSize: 1 })
  const layout = '/zanvik_config/openmrs/apps/registration/registrationCardLayout/new.css'
  sandbox.server.faults.add({ request: layout, status: 200, body: 'b {}', headers: { 'Content-Type': 'text/css' } })
  expect(await page.evaluate(async path => (await fetch(path)).text(), layout)).toBe('b {}')
})

test('an online page that is open goes on with its own files when the server has those of another version', async ({
  page,
  sandbox,
}) => {
  addCases(sandbox.server.hospital)
  await reachPatientList(page, sandbox, 'online')
  await expect(page.locator('link[rel=later]')).toHaveCount(0)
  // From here a request for an asset fails, so the patient, the consultation, the board and the
  // template must open with what the page already holds. That is why the line before waits until
  // no link is left to be loaded later.
  sandbox.server.faults.add({ request: '/online/assets/*', status: 404 })
  await openPatient(page, cases.longTerm.person.identifier)
  await openConsultation(page)
  await openBoard(page, 'Observations')
  await addTemplate(page, 'Chronic Care Review')
})
