/** A consultation on a slow device: 100 saved observations in its open template, and 500 tests to order from. */
import assert from 'node:assert/strict'
import type { Locator, Page } from '@playwright/test'
import type { ConceptRecord } from '../../app/common/records/metadata'
import type { SandboxServer } from '../../sandbox/server'
import { cases } from '../../sandbox/server/hospital/cases'
import { Chart } from '../../sandbox/server/hospital/cases/chart'
import { conceptNamed } from '../../sandbox/server/hospital/dictionary'
import { uuidOf } from '../../sandbox/server/hospital/seed'
import { openPatient } from '../../tests/clinicalSteps'
import { told } from '../../tests/consultation/records'
import { openBoard } from '../../tests/consultation/steps'
import { button } from '../../tests/roles'
import { median, p95, report } from '../measuring/figures'
import { waitAfterPress } from '../measuring/painted'
import { sized } from '../measuring/size'
import type { Slowly } from '../measuring/slow'
import { builtServer, withBrowserApp } from './browserApp'

const [OBSERVATIONS, CATEGORIES, TESTS_EACH] = [100, 5, 100]
/**
 * ORDERS may not exceed TESTS_EACH, because orders() takes all its tests from the first category:
 * 40 orders press Test 0.0 to Test 0.39.
 */
const [OPENINGS, ROUNDS, ORDERS, SAVES] = sized([5, 5, 40, 21], [1, 1, 3, 2])
const { person, uuid } = cases.longTerm
/** What stands in each board once it can be used. */
const BOARDS = {
  Diagnosis: '.new-diagnosis',
  Orders: '.picker .tests',
  Investigations: '.investigations .tests',
  Disposition: '#disposition',
  Consultation: '.consultation-summary',
  Observations: '.template-panel input.num',
}

const times = <T>(count: number, make: (index: number) => T) => Array.from({ length: count }, (_, index) => make(index))

/**
 * Copies a concept of the dictionary, so that all but its identity and members stays as the app
 * expects it. The members have to be given: without them the copy is empty, even if the pattern is
 * a set. The uuid is made from the name, so each name may be used only once.
 */
function like(pattern: string, name: string, setMembers: readonly ConceptRecord[] = []): ConceptRecord {
  const named = { name, display: name, conceptNameType: 'FULLY_SPECIFIED' }
  return {
    ...conceptNamed(pattern),
    uuid: uuidOf('bench', name),
    display: name,
    name: named,
    names: [named],
    setMembers,
  }
}

/** The fields stand in the template that every consultation opens with. */
function prepare({ faults, hospital }: SandboxServer): void {
  const fields = times(OBSERVATIONS, index => like('Weight', `Field ${index}`))
  // Keeps the uuid of the dictionary's own Vitals and changes only the members, so whatever refers
  // to that uuid now gets the 100 fields.
  const vitals = { ...conceptNamed('Vitals'), setMembers: fields }
  const tests = (category: number) => times(TESTS_EACH, index => like('Urea', `Test ${category}.${index}`))
  const categories = times(CATEGORIES, index => like('Blood', `Sample ${index}`, tests(index)))
  const sets = [
    vitals,
    { ...conceptNamed('All Observation Templates'), setMembers: [vitals] },
    { ...conceptNamed('All Orderables'), setMembers: [like('Lab Orderables', 'Laboratory', categories)] },
  ]
  // The spreads above make copies, so the dictionary itself is unchanged. Only a request for one
  // of these three uuids is answered with the enlarged set, its members nested in the body.
  for (const body of sets) faults.add({ request: `GET */concept/${body.uuid}`, status: 200, body })
  // Each field starts at 50. openings() looks for this value, and the saves begin at 60, so that
  // the first of them already changes something.
  const groupMembers = fields.map(({ display, uuid }) => ({ concept: { uuid, name: String(display) }, value: 50 }))
  const doctor = hospital.accounts.find(({ username }) => username === 'doctor')
  const { patientUuid } = new Chart(hospital, person)
  assert.ok(doctor)
  hospital.saveEncounter(
    { encounterUuid: '', patientUuid, observations: [{ concept: { uuid: vitals.uuid }, groupMembers }] },
    doctor,
  )
}

type Timed = (button: Locator, shows: string) => Promise<number>

/**
 * Counted from 0, so this is Field 99. Playwright matches a name given as a string by any part of
 * it, and no other field has this one in its name.
 */
const lastField = (page: Page) => page.getByRole('textbox', { name: `Field ${OBSERVATIONS - 1}` })

/** Each from the dashboard of a page that has just been loaded. */
async function openings(page: Page, timed: Timed): Promise<number[]> {
  const [dashboard, taken] = [page.url(), [] as number[]]
  // Playwright dismisses a dialog that nobody listens for, and a question on leaving the page
  // would then keep it open. The listener is added once and stays for the later measurements on
  // this page.
  page.on('dialog', question => question.accept())
  while (taken.length < OPENINGS) {
    await page.goto(dashboard)
    // An address that differs only after the # is opened within the same document, so it takes the
    // reload to start with an empty memory.
    await page.reload()
    await page.getByRole('main').waitFor()
    // The page must have come to rest before the press, or the end of its loading would be counted
    // as part of the opening.
    await page.locator('.busy').first().waitFor({ state: 'hidden' })
    taken.push(await timed(button(page, 'Consultation'), BOARDS.Observations))
    // Checked outside the timed part: a template that appears quickly but without its saved values
    // must not pass as an opening.
    assert.equal(await lastField(page).inputValue(), '50')
  }
  return taken
}

async function boardChanges(page: Page, timed: Timed): Promise<[string, number][]> {
  const taken: [string, number][] = []
  // Goes round the boards in the order of BOARDS, so 5 rounds of 6 boards give 30 changes.
  // Observations has to stay last: it is the board that openings() leaves open, so the first
  // press, on Diagnosis, is a real change, as is the first of each further round.
  for (const [name, shows] of times(ROUNDS, () => Object.entries(BOARDS)).flat())
    taken.push([name, await timed(button(page, name), shows)])
  return taken
}

/**
 * Nothing is saved here. The orders stay in the open consultation until saves() presses Save, and
 * expectArrival() counts them on the server.
 */
async function orders(page: Page, timed: Timed): Promise<number[]> {
  await openBoard(page, 'Orders')
  const taken: number[] = []
  while (taken.length < ORDERS) taken.push(await timed(button(page, `Test 0.${taken.length}`), '.picked li'))
  return taken
}

async function saves(page: Page, timed: Timed): Promise<number[]> {
  await openBoard(page, 'Observations')
  const taken: number[] = []
  while (taken.length < SAVES) {
    // A new value each time, so that every save has a change to write: 21 saves type 60 to 80.
    await lastField(page).fill(String(60 + taken.length))
    taken.push(await timed(button(page, 'Save'), BOARDS.Observations))
  }
  return taken
}

async function expectArrival({ hospital }: SandboxServer, page: Page): Promise<void> {
  // The wait for the answer begins before the press, so that even a quick answer is not missed.
  await Promise.all([page.waitForResponse(/zanvikencounter$/), button(page, 'Sync').click()])
  const [encounter, ...others] = hospital.encounters.of(uuid).map(told)
  // All saves correct one consultation, so a second encounter in the list is a failure, as is a
  // lost order or field.
  assert.deepEqual([encounter?.values.length, encounter?.orders.length, others], [OBSERVATIONS, ORDERS, []])
  // With 21 saves the last value is 60 + 21 - 1 = 80, which shows that the latest correction has
  // arrived and not an earlier one.
  assert.ok(encounter?.values.includes(`Field ${OBSERVATIONS - 1}: ${60 + SAVES - 1}`))
}

/**
 * The order of the steps matters. The openings need the dashboard, whose address they read from
 * the page, and they leave the consultation open for the board changes. The orders come before the
 * saves, which have to store them.
 */
async function measure(page: Page, slowly: Slowly): Promise<void> {
  const timed: Timed = (target, shows) => slowly(() => waitAfterPress(target, shows))
  report('opens', median(await openings(page, timed)), 'ms')
  const changes = await boardChanges(page, timed)
  report('board p95', p95(changes.map(([, time]) => time)), 'ms')
  report('order p95', p95(await orders(page, timed)), 'ms')
  report('save p95', p95(await saves(page, timed)), 'ms')
  for (const board of Object.keys(BOARDS))
    report(`board, ${board}`, median(changes.flatMap(([name, time]) => (name === board ? time : []))), 'ms')
}

export async function run(): Promise<void> {
  const server = await builtServer(20)
  prepare(server)
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    await openPatient(page, person.givenName)
    await measure(page, slowly)
    await expectArrival(server, page)
  })
}
