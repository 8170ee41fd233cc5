/** How soon a patient with a long record stands on a slow device that holds many, from the press in the list. */
import assert from 'node:assert/strict'
import { randomUUID } from 'node:crypto'
import type { Locator, Page } from '@playwright/test'
import { Chart, diagnosis, drug, obs, vitals } from '../../sandbox/server/hospital/cases/chart'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { openPatient } from '../../tests/clinicalSteps'
import { median, report } from '../measuring/figures'
import { pressOf, waitsAfter } from '../measuring/painted'
import { sized } from '../measuring/size'
import type { Slowly } from '../measuring/slow'
import { builtServer, withBrowserApp } from './browserApp'

const PATIENTS = sized(10_000, 20)
const VISITS = sized(50, 3)
const ROUNDS = sized(5, 1)
/** Milliseconds that a person takes to type a name. */
const TYPING = 1500
const FAMILY = { familyName: 'Luitel', gender: 'F', ageInDays: 20_000 } as const

/** The others' past encounters would be a long download, and no screen here reads them. */
function leaveOutPastEncounters({ log }: Hospital): void {
  const start = randomUUID()
  const after = log.after.bind(log)
  log.append('encounter', { uuid: start, category: 'start', object: '/' })
  log.after = (feed, lastRead, areas) => after(feed, feed === 'encounter' ? lastRead || start : lastRead, areas)
}

/** In each visit 48 observations, groups counted, and a drug. Her sister keeps the search from opening her at once. */
function writeRecord(hospital: Hospital): void {
  new Chart(hospital, { ...FAMILY, givenName: 'Radhika', identifier: 'ZAN100901' })
  const chart = new Chart(hospital, { ...FAMILY, givenName: 'Devaki', identifier: 'ZAN100900' })
  for (let visit = 0; visit < VISITS; visit++) {
    const daysAgo = (VISITS - visit) * 14
    const taken = [0, 1, 2].map(turn => vitals(64 + visit + turn, 37, 110 + visit, 70 + turn))
    chart.consultation(daysAgo, {
      observations: [...taken, obs('Nutrition', [obs('Weight', 55), obs('Height', 155)])],
      zanvikDiagnoses: visit % 10 ? [] : [diagnosis('Hypertension', 'PRIMARY', 'CONFIRMED')],
      drugOrders: [drug('Amlodipine 5 mg Tablet', 10)],
    })
    chart.tested(chart.at(daysAgo, 20), { Haemoglobin: 12, Creatinine: 1.1, Urea: 31 })
  }
}

const HEADER = '.bar .patient-context'
const SECTIONS = 'main:has(.control):not(:has([data-state=loading]))'

/** On a page that is loaded afresh, and has shown no patient yet. */
async function round(page: Page, slowly: Slowly) {
  const press = async (target: Locator, ...shows: string[]) => {
    await target.waitFor()
    const times = await slowly(() => waitsAfter(page, pressOf(target), shows))
    assert.equal(await page.locator('[data-state=failed]').count(), 0, 'A section has failed')
    return times
  }
  const list = new URL('index.html', page.url()).href
  await page.goto('about:blank')
  await page.goto(list)
  await page.locator('#patientIdentifier').fill(FAMILY.familyName)
  await page.waitForTimeout(TYPING)
  await page.getByRole('button', { name: 'Search' }).click()
  await page.getByRole('heading', { name: 'Recent Patients' }).waitFor({ state: 'detached' })
  const [header, sections] = await press(page.getByRole('button', { name: 'Devaki' }), HEADER, SECTIONS)
  await page.locator('#Visits td button').nth(1).click()
  await page.locator('main.visit:has(.control):not(:has([data-state=loading]))').waitFor()
  const [visit] = await press(page.getByRole('button', { name: 'Next visit' }), SECTIONS)
  return { header, 'all sections': sections, 'next visit': visit }
}

export async function run(): Promise<void> {
  const server = await builtServer(PATIENTS)
  leaveOutPastEncounters(server.hospital)
  writeRecord(server.hospital)
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    // The last of them has arrived too.
    await openPatient(page, server.hospital.population.at(PATIENTS - 1).identifier)
    const rounds: Awaited<ReturnType<typeof round>>[] = []
    while (rounds.length < ROUNDS) rounds.push(await round(page, slowly))
    for (const name of ['header', 'all sections', 'next visit'] as const)
      report(name, median(rounds.map(times => times[name] ?? Number.NaN)), 'ms')
  })
}
