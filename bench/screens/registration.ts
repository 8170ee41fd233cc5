/**
 * The registration desk of the browser app, with 10,000 patients on a slow device. Each figure runs from the person's
 * key until its result is painted. Limits in ms: search 400, form opens 600, key p95 60, address suggestions 200,
 * save 1000.
 */
import type { Page } from '@playwright/test'
import { createServer } from '../../sandbox/server'
import { fillInPatient, openRegistration } from '../../tests/registration/steps'
import { logIn, reachLauncher } from '../../tests/steps'
import { buildAside } from '../../tools/build'
import { servedFolders } from '../../tools/servedFolders'
import { median, p95, report } from '../measuring/figures'
import { type Slowly, withSlowProfile } from '../measuring/slow'

declare const painted: Promise<number>

const NAMES = ['Mee', 'Kumar', 'Sam', 'Devi', 'Ra']
const TYPED = 'Chandrakala Devi'

/** Runs in the page: from the next key until a new element of this kind is painted, or else the key's own letter. */
function watchNextKey(selector: string | undefined): void {
  const before = selector && document.querySelector(selector)
  const pressed = new Promise<Event>(done => addEventListener('keydown', done, { once: true, capture: true }))
  const drawn = new Promise(done => {
    if (!selector) return addEventListener('input', done, { once: true })
    new MutationObserver((_, observer) => {
      const now = document.querySelector(selector)
      if (now && now !== before) done(observer.disconnect())
    }).observe(document, { childList: true, subtree: true })
  })
  const time = drawn
    .then(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))))
    .then(async () => performance.now() - (await pressed).timeStamp)
  Object.assign(window, { painted: time })
}

/** One patient's way through the desk. */
async function round(page: Page, slowly: Slowly, name: string) {
  const press = async (key: string, selector?: string) => {
    await page.evaluate(watchNextKey, selector)
    return slowly(() => page.keyboard.press(key).then(() => page.evaluate(() => painted)))
  }
  await page.getByLabel('Name', { exact: true }).fill(name)
  const search = await press('Enter', '.search-results tbody tr')
  await page.getByRole('link', { name: 'New patient' }).focus()
  const formOpens = await press('Enter', '#givenName')
  await fillInPatient(page, '')
  await page.locator('#givenName').focus()
  const keys = []
  for (const letter of TYPED) keys.push(await press(letter))
  await page.locator('#cityVillage').fill('k')
  const suggestions = await press('h', '[role=option]')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Save', exact: true }).focus()
  const save = await press('Enter', '#patientIdentifierValue')
  await page.getByRole('link', { name: 'Search' }).click()
  await page.getByRole('button', { name: "Don't save" }).click()
  return { search, formOpens, keys, suggestions, save }
}

export async function run(): Promise<void> {
  const server = createServer({ patients: 10_000, ...servedFolders(await buildAside()) })
  const address = await server.listen()
  const rounds: Awaited<ReturnType<typeof round>>[] = []
  await withSlowProfile(async (profile, slowly) => {
    const page = await profile.newPage()
    await page.goto(address)
    await logIn(page, 'nurse', 'Nurse123')
    await page.getByText('Data Sync Complete').waitFor({ timeout: 900_000 })
    await reachLauncher(page)
    await openRegistration(page)
    for (const name of NAMES) rounds.push(await round(page, slowly, name))
  })
  await server.close()
  report('search', median(rounds.map(({ search }) => search)), 'ms')
  report('form opens', median(rounds.map(({ formOpens }) => formOpens)), 'ms')
  report('form opens for the first time', rounds[0]?.formOpens ?? Number.NaN, 'ms')
  report('key p95', p95(rounds.flatMap(({ keys }) => keys)), 'ms')
  report('address suggestions', median(rounds.map(({ suggestions }) => suggestions)), 'ms')
  report('save', median(rounds.map(({ save }) => save)), 'ms')
}
