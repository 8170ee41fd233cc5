/** How soon a patient with a long record stands on a slow device that holds many, from the press in the list. */
import { randomUUID } from 'node:crypto'
import type { Locator, Page } from '@playwright/test'
import { createServer } from '../../sandbox/server'
import { Chart, diagnosis, drug, obs, vitals } from '../../sandbox/server/hospital/cases/chart'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { expectPatientList, openPatient } from '../../tests/clinicalSteps'
import { logIn } from '../../tests/steps'
import { buildAside } from '../../tools/build'
import { servedFolders } from '../../tools/servedFolders'
import { median, report } from '../measuring/figures'
import { type Slowly, withSlowProfile } from '../measuring/slow'

const PATIENTS = 10_000
const VISITS = 50
const ROUNDS = 5
/** Milliseconds that a person takes to type a name. */
const TYPING = 1500
const FAMILY = { familyName: 'Luitel', gender: 'F', ageInDays: 20_000 } as const

/** The others' past encounters would be a download of an hour, and no screen here reads them. */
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

/**
 * Runs in the page: presses, and answers when the patient's head and when all of a new screen's sections were painted.
 */
async function pressAndWatch(target: HTMLElement): Promise<{ header: number; sections: number }> {
  const before = document.querySelector('main')
  const start = performance.now()
  const [header = 0, sections = 0] = await Promise.all(
    ['.bar .patient-context', 'main:has(.control):not(:has([data-state=loading]))'].map(
      (selector, place) =>
        new Promise<number>(done => {
          const observer = new MutationObserver(() => {
            const found = document.querySelector(selector)
            if (!found || found === before) return
            observer.disconnect()
            requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)))
          })
          observer.observe(document, { childList: true, subtree: true, attributes: true })
          if (place === 1) target.click()
        }),
    ),
  )
  if (document.querySelector('[data-state=failed]')) throw new Error('A section has failed')
  return { header, sections }
}

/** On a page that is loaded afresh, and has shown no patient yet. */
async function round(page: Page, slowly: Slowly, address: string) {
  const press = async (target: Locator) => {
    const element = await target.elementHandle()
    return slowly(async () => element?.evaluate(pressAndWatch))
  }
  await page.goto('about:blank')
  await page.goto(`${address}/clinical/index.html`)
  await page.locator('#patientIdentifier').fill(FAMILY.familyName)
  await page.waitForTimeout(TYPING)
  await page.getByRole('button', { name: 'Search' }).click()
  await page.getByRole('heading', { name: 'Recent Patients' }).waitFor({ state: 'detached' })
  const dashboard = await press(page.getByRole('button', { name: 'Devaki' }))
  await page.locator('#Visits td button').nth(1).click()
  await page.locator('main.visit:has(.control):not(:has([data-state=loading]))').waitFor()
  const visit = await press(page.getByRole('button', { name: 'Next visit' }))
  return { header: dashboard?.header, 'all sections': dashboard?.sections, 'next visit': visit?.sections }
}

export async function run(): Promise<void> {
  const server = createServer({ patients: PATIENTS, ...servedFolders(await buildAside()) })
  leaveOutPastEncounters(server.hospital)
  writeRecord(server.hospital)
  const address = await server.listen()
  await withSlowProfile(async (profile, slowly) => {
    profile.setDefaultTimeout(600_000)
    const page = await profile.newPage()
    await page.goto(address)
    await logIn(page, 'nurse', 'Nurse123')
    await page.getByRole('dialog').filter({ hasText: 'Data Sync Complete' }).getByRole('button').click()
    await page.getByRole('link', { name: 'Clinical' }).click()
    profile.setDefaultTimeout(60_000)
    await expectPatientList(page)
    // The last of them has arrived too.
    await openPatient(page, server.hospital.population.at(PATIENTS - 1).identifier)
    const rounds: Awaited<ReturnType<typeof round>>[] = []
    while (rounds.length < ROUNDS) rounds.push(await round(page, slowly, address))
    for (const name of ['header', 'all sections', 'next visit'] as const)
      report(name, median(rounds.map(times => times[name] ?? Number.NaN)), 'ms')
  })
  await server.close()
}
