/** The form of 200 fields on the designer's canvas: opened, rearranged by real drags, and written. */
import assert from 'node:assert/strict'
import type { Locator, Page } from '@playwright/test'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { median, p95, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import { type Slowly, withSlowBrowser } from '../measuring/slow'
import type { Measured } from './designerPage/main'

declare const measured: Measured

/**
 * Must agree with the form's own 10 sections of 4 parts with 5 fields.
 */
const FIELDS = 200
const OPENINGS = sized(7, 1)
/**
 * No more than the form has, since each round works in a section of its own.
 */
const SECTIONS = sized(10, 1)

/**
 * Loads the page anew for each opening. The last one leaves its form on the canvas for the moves.
 */
async function openings(page: Page, address: string, slowly: Slowly): Promise<number[]> {
  const times = []
  while (times.length < OPENINGS) {
    await page.goto(address)
    await page.evaluate(() => measured.ready())
    times.push(await slowly(() => page.evaluate(() => measured.open())))
  }
  return times
}

/**
 * Drags a control to a cell with the real mouse and gives the time from the drop. Only the release
 * runs slowed, so getting there costs no extra time.
 */
async function move(page: Page, control: Locator, cell: Locator, slowly: Slowly): Promise<number> {
  await control.evaluate(element => element.scrollIntoView({ block: 'center' }))
  await control.hover({ position: { x: 6, y: 12 } })
  await page.mouse.down()
  // The drag must have begun before the page scrolls to the cell.
  await control.hover({ position: { x: 12, y: 24 } })
  // Two moves over the cell, because the first may only enter it, and a drop needs a dragover
  // there.
  for (const y of [6, 8]) await cell.hover({ position: { x: 12, y } })
  return slowly(async () => {
    await page.mouse.up()
    // The page's promise settles after the drag has ended and the new place is painted.
    return page.evaluate(() => measured.lastMove())
  })
}

/** In each of the sections, two fields go out of a part, and then that part with the fields that are left. */
async function moves(page: Page, slowly: Slowly): Promise<number[]> {
  // Ancestors count from the inside: level 1 is the field itself, 2 its part, 3 its section.
  const around = (field: string, level: number) =>
    page.getByText(field).locator(`xpath=ancestor::*[@draggable][${level}]`)
  const times = []
  for (let section = 0; section < SECTIONS; section++) {
    // The last of the section's four parts, counted over the whole form: 3 in the first section,
    // 39 in the tenth.
    const part = section * 4 + 3
    // Found through a field of the part before, which is never moved, so the locator still leads
    // to the section after each drop.
    const rows = around(`Field ${part - 1}.0`, 3)
      .locator('.grid')
      .first()
      .locator('> *')
    // The third field stays in its part, and so serves to find that part for the last move.
    for (const control of [around(`Field ${part}.0`, 1), around(`Field ${part}.1`, 1), around(`Field ${part}.2`, 2)]) {
      const count = await rows.count()
      times.push(await move(page, control, rows.last(), slowly))
      // Every drop adds a row to the section, even that of the part, which was in it before.
      assert.equal(await rows.count(), count + 1, 'The drop was not taken')
    }
  }
  return times
}

export async function run(): Promise<void> {
  const served = await serveBuiltPage('bench/forms/designerPage')
  await withSlowBrowser(async ({ newPage, slowly }) => {
    const page = await newPage({ width: 1280, height: 800 })
    report('opens', median(await openings(page, served.address, slowly)), 'ms')
    report('move p95', p95(await moves(page, slowly)), 'ms')
    const written = await page.evaluate(() => Array.from({ length: 9 }, measured.getControls))
    // After all the moves each field must still be there, and only once.
    for (const { fields } of written) assert.equal(fields, FIELDS)
    report('getControls', median(written.map(({ time }) => time)), 'ms')
  })
  await served.close()
}
