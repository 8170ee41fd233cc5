/** A form of 200 fields in nested sections with 20 scripts, opened with what an earlier visit saved, and edited. */
import assert from 'node:assert/strict'
import type { Page } from '@playwright/test'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { median, p95, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { type Slowly, withSlowBrowser } from '../measuring/slow'
import type { Measured } from './formPage/main'

declare const measured: Measured

const FIELDS = 200
const OPENINGS = sized(7, 1)

/** Numbers with a script, numbers without one, and texts, all over the form. */
export const typed = {
  'Field 0.0': '120',
  'Field 3.2': 'Since a week, worse at night',
  'Field 8.0': '215',
  'Field 13.0': '64',
  'Field 16.0': '101.5',
  'Field 21.0': '88.5',
  'Field 25.2': 'Swollen, warm and tender',
  'Field 30.0': '55',
  'Field 38.0': '97',
  'Field 39.2': 'No pain when walking slowly',
}

/** Each time in a page that has shown no form before: so it is for the first form of every consultation. */
export async function openings(page: Page, address: string, slowly: Slowly) {
  const times = []
  while (times.length < OPENINGS) {
    await page.goto(address)
    await page.evaluate(() => measured.ready().then(measured.painted))
    times.push(await slowly(() => page.evaluate(() => measured.open())))
  }
  return times
}

/** Types the texts into the fields of these names. */
export async function keys(page: Page, slowly: Slowly, texts: Readonly<Record<string, string>> = typed) {
  const times: number[] = []
  for (const [name, text] of Object.entries(texts)) {
    const field = page.getByRole('textbox', { name })
    // Once: after a jump to a field its surroundings still move, and a second click could take the focus elsewhere.
    await field.click()
    await field.selectText()
    await page.evaluate(() => measured.painted())
    await slowly(async () => {
      for (const key of text) {
        await page.keyboard.press(key)
        times.push(await page.evaluate(() => measured.lastKey()))
      }
    })
  }
  return times
}

async function readings(page: Page): Promise<number[]> {
  const read = await page.evaluate(() => Array.from({ length: 9 }, measured.getValue))
  for (const { values } of read) {
    assert.equal(values.length, FIELDS)
    for (const value of [...Object.values(typed), 'High: 120', 'Usual: 55'])
      assert.ok(values.includes(value), `The form does not hold "${value}"`)
  }
  return read.map(({ time }) => time)
}

export async function run(): Promise<void> {
  const served = await serveBuiltPage('bench/forms/formPage')
  await withSlowBrowser(async ({ newPage, slowly }) => {
    const page = await newPage({ width: 800, height: 1280 })
    const opened = await openings(page, served.address, slowly)
    report('opens', median(opened.map(({ shown }) => shown)), 'ms')
    report('last field', median(opened.map(({ whole }) => whole)), 'ms')
    report('key p95', p95(await keys(page, slowly)), 'ms')
    report('getValue', median(await readings(page)), 'ms')
  })
  await served.close()
}
