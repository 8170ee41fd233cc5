/** A form of 200 fields in nested sections with 20 scripts, opened with what an earlier visit saved, and edited. */
import type { Page } from '@playwright/test'
import { serveForms } from '../sandbox/forms/serve'
import { withSlowBrowser } from './slow'

/**
 * What the page puts on its window. A promise returned here is awaited by evaluate, so the bench
 * receives plain numbers.
 */
interface Measured {
  ready(): Promise<void>
  open(): Promise<number>
  close(): void
  readonly keys: readonly number[]
  getValue(): number
}
/**
 * Exists only in the page: use it inside functions passed to evaluate, never in the bench's own
 * process.
 */
declare const measured: Measured

const OPENINGS = 7
/** Beside a script, in a text, and in a number without one: what is typed into each. */
const typed = [
  ['Field 0.0', '120'],
  ['Field 9.2', 'Since a week, worse at night'],
  ['Field 21.0', '88.5'],
  ['Field 38.0', '97'],
  ['Field 39.2', 'No pain'],
] as const

/**
 * Sorts a copy, as the times are read-only.
 */
const sorted = (times: readonly number[]) => [...times].sort((a, b) => a - b)
/**
 * Takes the value at that share of the sorted times, rounded up to whole milliseconds. Of 7 times,
 * 0.5 gives index 3, the middle one. Of 44 times, 0.95 gives index 41, the third largest. No times
 * give NaN.
 */
const at = (share: number, times: readonly number[]) => Math.ceil(sorted(times)[Math.floor(times.length * share)] ?? Number.NaN)

async function openings(page: Page): Promise<number[]> {
  const times: number[] = []
  for (let number = 0; number < OPENINGS; number++) {
    // Closed first, so that each opening mounts the whole form again. Before the first opening
    // this finds nothing to close.
    await page.evaluate(() => measured.close())
    times.push(await page.evaluate(() => measured.open()))
  }
  return times
}

async function typeEverywhere(page: Page): Promise<readonly number[]> {
  for (const [name, text] of typed) {
    await page.getByLabel(name, { exact: false }).first().focus()
    // Pressed one by one, since the page takes a time for each keydown.
    for (const key of text) await page.keyboard.press(key === ' ' ? 'Space' : key)
  }
  return page.evaluate(() => measured.keys)
}

export async function run(): Promise<void> {
  const forms = await serveForms('bench/formPage')
  await withSlowBrowser(async ({ browser, slowly }) => {
    const page = await browser.newPage({ viewport: { width: 800, height: 1280 } })
    await page.goto(forms.address)
    await page.evaluate(() => measured.ready())
    console.log(`opens: ${at(0.5, await slowly(() => openings(page)))} ms`)
    console.log(`key p95: ${at(0.95, await slowly(() => typeEverywhere(page)))} ms`)
    // Runs at full speed, unlike the two above, and after the typing, so it reads the edited form.
    console.log(`getValue: ${at(0.5, await page.evaluate(() => Array.from({ length: 9 }, measured.getValue)))} ms`)
  })
  await forms.close()
}
