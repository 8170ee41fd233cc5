/**
 * The registration desk of the browser app, with 10,000 patients on a slow device. Each figure runs from the person's
 * key until its result is painted. Limits in ms: search 400, form opens 600, key p95 60, address suggestions 200,
 * save 1000.
 */
import type { Page } from '@playwright/test'
import { fillInPatient } from '../../tests/registration/steps'
import { median, p95, report } from '../measuring/figures'
import { waitAfter, waitsOfTyping } from '../measuring/painted'
import { sized } from '../measuring/size'
import type { Slowly } from '../measuring/slow'
import { builtServer, withBrowserApp } from './browserApp'

const PATIENTS = sized(10_000, 100)
/**
 * There is one round for each name, so this list also sets how many values the medians are taken
 * from.
 */
const NAMES = sized(['Mee', 'Kumar', 'Sam', 'Devi', 'Ra'], ['Ra'])
const TYPED = 'Chandrakala Devi'

/** One patient's way through the desk. */
async function round(page: Page, slowly: Slowly, name: string) {
  // The key goes to whatever has the focus, so each call needs the focus set beforehand. Only the
  // press and its wait are slowed; the steps between them are in no figure.
  const press = (key: string, shows: string) => slowly(() => waitAfter(page, () => page.keyboard.press(key), shows))
  await page.getByLabel('Name', { exact: true }).fill(name)
  const search = await press('Enter', '.search-results tbody tr')
  await page.getByRole('link', { name: 'New patient' }).focus()
  const formOpens = await press('Enter', '#givenName')
  await fillInPatient(page, '')
  await page.locator('#givenName').focus()
  const keys = await slowly(() => waitsOfTyping(page, TYPED))
  // The first letter is filled in unmeasured, so the timed key is the one that turns "k" into
  // "kh".
  await page.locator('#cityVillage').fill('k')
  const suggestions = await press('h', '[role=option]')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Save', exact: true }).focus()
  const save = await press('Enter', '#patientIdentifierValue')
  // Back to the search, where the next round looks for the name field.
  await page.getByRole('link', { name: 'Search' }).click()
  return { search, formOpens, keys, suggestions, save }
}

export async function run(): Promise<void> {
  const rounds: Awaited<ReturnType<typeof round>>[] = []
  await withBrowserApp(await builtServer(PATIENTS), 'Registration', async (page, slowly) => {
    for (const name of NAMES) rounds.push(await round(page, slowly, name))
  })
  report('search', median(rounds.map(({ search }) => search)), 'ms')
  report('form opens', median(rounds.map(({ formOpens }) => formOpens)), 'ms')
  // The rounds share one page, so only the first opening meets it without an earlier one. The
  // median above includes it as well.
  report('form opens for the first time', rounds[0]?.formOpens ?? Number.NaN, 'ms')
  // The waits of all rounds are pooled before the percentile is taken, so a few slow keys in one
  // round count among all keys.
  report('key p95', p95(rounds.flatMap(({ keys }) => keys)), 'ms')
  report('address suggestions', median(rounds.map(({ suggestions }) => suggestions)), 'ms')
  report('save', median(rounds.map(({ save }) => save)), 'ms')
}
