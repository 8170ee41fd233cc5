/** The plain set and the shared widgets, in what only a real browser can show. */

import type { Page } from '@playwright/test'
import { button } from './roles'
import { expect, type Sandbox, test } from './sandbox'

async function open(page: Page, { address }: Sandbox, part: string) {
  await page.goto(`${address}/sandbox-pages/gallery/index.html#${part}`)
  await expect(page.getByRole('heading', { level: 2 }).first()).toBeVisible()
}

test('every control has a name and room for a finger, and nothing is wider than the tablet', async ({
  page,
  sandbox,
}) => {
  for (const part of ['controls', 'lists', 'overlays', 'widgets', 'configuration']) {
    await open(page, sandbox, part)
    await page.reload()
    await expect(page.getByRole('main')).toBeVisible()
    const heard = await page.locator('body').ariaSnapshot()
    expect(heard.match(/- (button|link|textbox|combobox|spinbutton|checkbox)(?! ").*/g), part).toBeNull()
    for (const [width, height] of [
      [1280, 800],
      [800, 1280],
    ] as const) {
      await page.setViewportSize({ width, height })
      const small = await page
        .locator('a, button, .input, .check')
        .evaluateAll(targets =>
          targets
            .filter(target => target.checkVisibility() && Math.min(target.clientWidth, target.clientHeight) < 42)
            .map(target => target.outerHTML),
        )
      expect(small, part).toEqual([])
      expect(await page.evaluate(() => document.documentElement.scrollWidth), part).toBeLessThanOrEqual(width)
    }
  }
})

test('a tap on an empty place beside a tick box, which puts the keyboard away, ticks nothing', async ({
  page,
  sandbox,
}) => {
  await open(page, sandbox, 'controls')
  const { x = 0, y = 0, width = 0 } = (await page.getByText('Came on foot').boundingBox()) ?? {}
  // So far from the next press that the two are no double one, of which the second does nothing.
  await page.mouse.click(x + width + 40, y + 5)
  await expect(page.getByLabel('Came on foot')).toBeChecked()
  await page.mouse.click(x + width - 5, y + 5)
  await expect(page.getByLabel('Came on foot')).not.toBeChecked()
})

test('a dialog holds the focus, gives it back, and stays when it needs an answer', async ({ page, sandbox }) => {
  await open(page, sandbox, 'overlays')
  // The second press of a double one, on what has the focus then, leaves it open.
  await button(page, 'Dialog').focus()
  for (const key of ['Enter', 'Enter']) await page.keyboard.press(key)
  await expect(page.getByRole('dialog', { name: 'Allergies' }).getByRole('button', { name: 'Close' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(button(page, 'Dialog')).toBeFocused()

  await button(page, 'Dialog that needs an answer').press('Enter')
  const question = page.getByRole('dialog', { name: 'Delete everything on this device?' })
  for (let times = 0; times < 3; times++) {
    await page.keyboard.press('Escape')
    await expect(question).toBeVisible()
  }
  await expect(button(page, 'Cancel')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(button(page, 'Dialog that needs an answer')).toBeFocused()
})

test('a menu opens inside the window, is walked by keyboard and closes on a choice', async ({ page, sandbox }) => {
  await open(page, sandbox, 'overlays')
  await button(page, 'Account').press('Enter')
  await expect(button(page, 'Log out')).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Tab')
  await expect(button(page, 'Change password')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(button(page, 'Account')).toBeFocused()

  await button(page, 'Parts of this page').click()
  await page.getByRole('link', { name: 'Lists' }).click()
  await expect(page.getByRole('heading', { name: 'Vitals' })).toBeVisible()
  await expect(page.getByRole('link', { name: 'Lists' })).toBeHidden()
})

test('search lists and tag lists are filled in without a pointer', async ({ page, sandbox }) => {
  await open(page, sandbox, 'controls')
  const village = page.getByRole('combobox', { name: 'Village' })
  await village.pressSequentially('ramp')
  await expect(page.getByRole('listbox', { name: 'Village' }).getByRole('option')).toHaveText(['Rampur', 'Rampurwa'])
  await village.press('ArrowDown')
  await village.press('Enter')
  await expect(village).toHaveValue('Rampurwa')

  await button(page, 'Remove Cough').press('Enter')
  await expect(page.getByRole('combobox', { name: 'Complaints' })).toBeFocused()
  await page.keyboard.type('head')
  await page.keyboard.press('Enter')
  await expect(page.locator('.chosen')).toHaveText([/Fever/, /Headache/])
})

test('a refused form leads to its first wrong field, and messages move nothing and cover neither the head nor each other', async ({
  page,
  sandbox,
}) => {
  await open(page, sandbox, 'widgets')
  await page.getByLabel('Phone').fill('9841000000')
  await button(page, 'Register').click()
  await expect(page.getByLabel("Mother's number")).toBeFocused()
  await page.keyboard.type('GAN1')
  const before = await button(page, 'Register').boundingBox()
  await page.keyboard.press('Enter')
  await expect(page.getByText('Registered')).toBeVisible()
  expect(await button(page, 'Register').boundingBox()).toEqual(before)

  await page.setViewportSize({ width: 800, height: 400 })
  await button(page, 'Messages and dialogs').click()
  await button(page, 'Error message').click()
  await expect(page.getByText('The record could not be saved.')).toBeInViewport()
  const isOnTop = (save: Element) => {
    const { x, y } = save.getBoundingClientRect()
    return save.contains(document.elementFromPoint(x + 10, y + 10))
  }
  await expect.poll(() => button(page, 'Save').evaluate(isOnTop)).toBe(true)

  await button(page, 'Notice of a form').click()
  await button(page, 'Save').click()
  const saved = await page.getByText('Saved', { exact: true }).boundingBox()
  await expect
    .poll(async () => (await page.getByText('Failed to fetch location data').boundingBox())?.y)
    .toBeGreaterThan((saved?.y ?? Number.NaN) + (saved?.height ?? 0))
})

test('a script that never ends is stopped, the next one runs, and none finds anything of the page', async ({
  page,
  sandbox,
}) => {
  await open(page, sandbox, 'configuration')
  const reach = [
    'window',
    'document',
    'fetch',
    'localStorage',
    'indexedDB',
    'rule.constructor("return this")().location',
    'console.log.constructor("return this")().top',
  ]
  for (const [text, outcome] of [
    ['function rule() { while (true) {} }', 'stopped after 2 seconds'],
    ['function rule() { return rule() + 1 }', 'too deep'],
    ['function rule() { return [1].map(rule) }', 'too deep'],
    ['function rule() { const all = []; while (true) all.push(new Uint8Array(1e6)) }', 'too much memory'],
    [`function rule() { return [...new Set([${reach.map(name => `typeof ${name}`)}])] }`, '["undefined"]'],
    ['function rule(patient) { return patient.registrationDate.getDate() }', /^5$/],
  ] as const) {
    await page.getByLabel('Script').fill(text)
    await button(page, 'Run').click()
    await expect(page.getByLabel('Outcome')).toContainText(outcome, { timeout: 20_000 })
  }
})

const PRYING_LAYOUT = `<p>{{ patient.givenName }}</p><img src="{{ patient.image }}"><img src="/no/photo.png">
<script>
  const reached = reach => { try { return reach() !== undefined } catch { return false } }
  onload = () => document.querySelector('p').append(' drawn')
  print = () => console.info(JSON.stringify({
    text: document.querySelector('p').textContent,
    photoWidth: document.images[0].naturalWidth,
    styleSheets: document.styleSheets.length,
    reaches: [() => parent.document, () => document.cookie, () => localStorage.length, () => indexedDB.open('x')].some(reached),
  }))
</script>`

test("a print is made once its layout has drawn, and the layout's scripts reach nothing of the page", async ({
  page,
  sandbox,
}) => {
  await page.route('**/registrationCardLayout/print.html', route => route.fulfill({ body: PRYING_LAYOUT }))
  await open(page, sandbox, 'configuration')
  const printed = page.waitForEvent('console', message => message.type() === 'info')
  await button(page, 'Print her card').click()
  expect(JSON.parse((await printed).text())).toEqual({
    text: 'Meena drawn',
    photoWidth: 160,
    styleSheets: 0,
    reaches: false,
  })
  await expect(page.locator('#overlay')).toBeHidden()
  await expect(page.locator('iframe')).toHaveCount(0)
  await expect(page.getByRole('alert')).toBeEmpty()
})

const INJECTED = '<img src=x onerror="localStorage.stolen = 1">'

test('nothing in a layout runs in the page, however the browser reads it', async ({ page, sandbox }) => {
  const escaped = INJECTED.replaceAll('<', '&lt;')
  const body = `<svg><style>${escaped}</style></svg><math><style>${escaped}</style></math>
    <script>print = () => console.info(document.images.length)</script>`
  await page.route('**/registrationCardLayout/print.html', route => route.fulfill({ body }))
  await open(page, sandbox, 'configuration')
  const printed = page.waitForEvent('console', message => message.type() === 'info')
  await button(page, 'Print her card').click()
  expect([(await printed).text(), await page.evaluate(() => localStorage.getItem('stolen'))]).toEqual(['0', null])
})

test('a page that is missing says so and leads back to the launcher of the same build', async ({ page, sandbox }) => {
  for (const build of ['/', '/android_asset/www/', '/online/']) {
    const answer = await page.goto(`${sandbox.address}${build}reports/index.html#/today`)
    expect(answer?.status()).toBe(404)
    await expect(page.getByRole('link', { name: 'Back to the launcher' })).toHaveAttribute(
      'href',
      `${build}home/index.html`,
    )
  }
})
