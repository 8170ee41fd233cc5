/** One patient's turn, from the list and back to it. Every press, choice and key is waited for. */
import assert from 'node:assert/strict'
import type { Locator, Page } from '@playwright/test'
import type { SandboxServer } from '../../../sandbox/server'
import { newEncounters, told } from '../../../tests/consultation/records'
import { button } from '../../../tests/roles'
import { newDrugOrders } from '../../../tests/treatment/records'
import { field, form, savedLine } from '../../../tests/treatment/steps'
import { sum } from '../../measuring/figures'
import { waitAfter, waitsOfTyping } from '../../measuring/painted'
import type { Regular } from './regulars'

/**
 * The keys are also the labels by which the fields are found, and awaitedVisit() expects each pair
 * on the server as "Pulse: 76".
 */
const VALUES = { Pulse: '76', Temperature: '36.8', Systolic: '134', Diastolic: '82', 'Respiratory Rate': '16' }
const DRUG = 'Paracetamol'

/** A screen counts when the veil has gone and nothing in it is still loading. */
const whole = (screen: string) => `body:not(:has(> #overlay.shown)) ${screen}:not(:has([data-state=loading]))`

const press = (target: Locator, shows?: string) => waitAfter(target.page(), () => target.click(), shows)
const choose = (list: Locator, option: string) => waitAfter(list.page(), () => list.selectOption(option))
/**
 * The press comes first because the keys go to whatever has the focus: waitsOfTyping() is told the
 * page and the text, but not the field. The result is the wait of the press plus those of the
 * typing.
 */
const type = async (input: Locator, text: string) => (await press(input)) + sum(await waitsOfTyping(input.page(), text))

/**
 * Run from top to bottom, each step starting on the screen where the one before has ended. The
 * last returns to the list, so that the next patient's visit can begin there. A step that is moved
 * or left out breaks those after it.
 */
const STEPS = {
  // The list of patients has headings and the result of a search has none, so the tiles that were
  // there before the search do not end the wait.
  search: async (page, { familyName }) =>
    (await type(page.locator('#patientIdentifier'), familyName)) +
    (await press(button(page, 'Search'), whole('main:not(:has(h2)):has(.patient-tiles)'))),

  // Several regulars share a family name, so the search can show more than one tile, and the
  // identifier picks the right one.
  async dashboard(page, { identifier }) {
    const time = await press(
      page.locator('.patient-tiles button', { hasText: identifier }),
      whole('main:has(.control)'),
    )
    // Read after the time was taken, so these checks cost the measurement nothing.
    const shown = await page.locator('main').innerText()
    for (const text of [identifier, 'mm Hg', 'Hypertension', 'Amlodipine', 'Creatinine'])
      assert.ok(shown.includes(text), `The dashboard lacks "${text}"`)
    // The wait above ends once nothing is loading, which is also true of a section that has
    // failed.
    assert.equal(await page.locator('[data-state=failed]').count(), 0, 'A section has failed')
    return time
  },

  consultation: page => press(button(page, 'Consultation'), whole('main:has(.template-panel input.num)')),

  async 'five values'(page) {
    let time = 0
    for (const [name, value] of Object.entries(VALUES)) time += await type(page.getByRole('textbox', { name }), value)
    return time
  },

  medication: page => press(button(page, 'Medication'), whole('main:has(.drug-history li)')),

  'one drug': async page =>
    sum([
      await type(field(page, 'Drug Name'), DRUG),
      await press(button(form(page), 'Accept')),
      await type(field(page, 'Dose'), '1'),
      await choose(page.locator('#treatment-doseUnits'), 'Tablet(s)'),
      await choose(field(page, 'Frequency'), 'Twice a day'),
      await type(field(page, 'Duration'), '5'),
      await press(button(form(page), 'Add'), '#new-drug-orders li'),
    ]),

  // Until the board stands again, with the new drug beside the two that the patient takes.
  async save(page) {
    const time = await press(button(page, 'Save'), whole('main:has(.drug-history li:nth-child(3))'))
    // Holds only while the server cannot be reached, so the network has to be cut before a visit
    // starts.
    assert.match(await savedLine(page, DRUG).first().innerText(), /Not sent yet/)
    return time
  },

  'back to the list': page => press(page.locator('#patients-link'), whole('main.patient-list:has(h2)')),
} satisfies Record<string, (page: Page, patient: Regular) => Promise<number>>

/** Milliseconds by the name of each step. */
export async function repeatVisit(page: Page, patient: Regular): Promise<Record<string, number>> {
  const times: Record<string, number> = {}
  // One after another, in the order in which STEPS lists them.
  for (const [name, step] of Object.entries(STEPS)) times[name] = await step(page, patient)
  return times
}

/** Answers what fails unless the server has since got the patient's visit, whole and once. */
export function awaitedVisit(server: SandboxServer, { uuid }: Regular): () => void {
  // Both are set up when this function is called, so call it before the visit: what counts as new
  // is counted from here.
  const [encounters, drugs] = [newEncounters(server, uuid), newDrugOrders(server, uuid)]
  const typed = Object.entries(VALUES).map(([name, value]) => `${name}: ${value}`)
  return () => {
    const values = encounters().map(encounter => told(encounter).values.filter(value => !value.includes('Abnormal')))
    // The outer list has one entry, so a visit that arrived twice fails like one that never came.
    // The values are compared in alphabetical order, from "Diastolic: 82" to "Temperature: 36.8".
    assert.deepEqual(values, [typed.sort()])
    assert.deepEqual(drugs(), [`NEW ${DRUG}: 1 Tablet(s) Twice a day for 5 Day(s)`])
  }
}
