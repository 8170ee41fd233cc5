/** A template of 200 fields in groups with 20 rules, opened with what was saved, and edited. */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { Hono } from 'hono'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { median, p95, report } from '../measuring/figures'
import { withSlowBrowser } from '../measuring/slow'
import { FIELDS, largeTemplate, rulesScript } from './conceptSetPage/largeTemplate'
import type { Measured } from './conceptSetPage/main'
import { keys, openings, typed as typedInForm } from './form'

/**
 * Lives in the page, so only functions handed to evaluate can reach it.
 */
declare const measured: Measured

/** Two numbers differ, for this template's rules. */
const typed = { ...typedInForm, 'Field 8.0': '95', 'Field 13.0': '164' }

/**
 * Stands in for the server. Any query for a concept gets the one large template, so the page needs
 * no real data.
 */
const server = new Hono()
  .get('/openmrs/ws/rest/v1/concept', request => request.json({ results: [largeTemplate] }))
  .get('/zanvik_config/openmrs/apps/clinical/formConditions.js', request => request.text(rulesScript))
  .get('/i18n/clinical/locale_en.json', request =>
    request.text(readFileSync('app/i18n/clinical/locale_en.json', 'utf8')),
  )

/**
 * Checks the outcome of nine runs before it gives their times, so that a fast but wrong result
 * fails.
 */
async function savings(page: Page): Promise<number[]> {
  const read = await page.evaluate(() => Array.from({ length: 9 }, measured.validateAndFilter))
  for (const { allow, voided, values } of read) {
    // A group has six leaf concepts for its five fields, as a number and its mark are separate.
    // Hence more values than fields.
    assert.ok(allow && values.length > FIELDS)
    // Only even groups have a rule, and it clears the yes/no answer above 100. The typed 120 and
    // 101.5 do so in groups 0 and 16. The 95 in group 8 is too low, and the 164 in group 13 meets
    // no rule.
    assert.deepEqual(voided, ['Field 0.3', 'Field 16.3'], 'The rules have not cleared what they should')
    for (const value of Object.values(typed)) assert.ok(values.includes(value), `The form does not hold "${value}"`)
  }
  return read.map(({ time }) => time)
}

export async function run(): Promise<void> {
  const served = await serveBuiltPage('bench/forms/conceptSetPage', server)
  await withSlowBrowser(async ({ newPage, slowly }) => {
    const page = await newPage({ width: 800, height: 1280 })
    // The order matters: the last opening leaves the form that is typed into, and the savings look
    // for the typed texts.
    const opened = await openings(page, served.address, slowly)
    report('opens', median(opened.map(({ shown }) => shown)), 'ms')
    report('last field', median(opened.map(({ whole }) => whole)), 'ms')
    report('key p95', p95(await keys(page, slowly, typed)), 'ms')
    report('validate and filter', median(await savings(page)), 'ms')
  })
  await served.close()
}
