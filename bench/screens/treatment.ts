/** The medication tab on a slow device, for a patient with a long record and many drugs. */
import type { Page } from '@playwright/test'
import { Chart, drug, vitals } from '../../sandbox/server/hospital/cases/chart'
import { medicines } from '../../sandbox/server/hospital/dictionary/medicines'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { openPatient } from '../../tests/clinicalSteps'
import { openBoard, openConsultation } from '../../tests/consultation/steps'
import { acceptDrug, field, fillInDose, form } from '../../tests/treatment/steps'
import { median, p95, report } from '../measuring/figures'
import { waitAfterPress, waitsOfTyping } from '../measuring/painted'
import { sized } from '../measuring/size'
import type { Slowly } from '../measuring/slow'
import { builtServer, withBrowserApp } from './browserApp'

/**
 * The four numbers are chosen together, as one set. ACTIVE is 20 in both sets.
 */
const [ENCOUNTERS, ACTIVE, NEW_LINES, ROUNDS] = sized([200, 20, 10, 5], [3, 20, 2, 1])
const PATIENT = {
  givenName: 'Bishnu',
  familyName: 'Luitel',
  gender: 'M',
  identifier: 'ZAN100901',
  ageInDays: 24_000,
} as const

/** A short course at every visit, and at the last one the drugs that are still taken. */
function writeRecord(hospital: Hospital): void {
  const chart = new Chart(hospital, PATIENT)
  for (let visit = ENCOUNTERS; visit > 0; visit--) {
    // The visits count down to 1, the latest. Each earlier one gets a single medicine, picked by
    // the remainder so that the list starts again when it runs out; visit 1 gets the first 20.
    const given = visit > 1 ? medicines.filter((_, at) => at === visit % medicines.length) : medicines.slice(0, ACTIVE)
    const drugOrders = given.map(({ name }) => drug(name, visit > 1 ? 3 : 90))
    // Visits lie 4 days apart and are written oldest first: with 200 of them, from 800 days ago to
    // 4 days ago.
    chart.consultation(visit * 4, { observations: [vitals(72, 37, 130, 80)], drugOrders })
  }
}

/** Adds the lines; the times of all presses of "Add". */
async function addLines(page: Page, slowly: Slowly): Promise<number[]> {
  const times = []
  for (let line = 1; line <= NEW_LINES; line++) {
    await acceptDrug(page, `Mixture ${line}`)
    await fillInDose(page, '1', '5')
    const add = form(page).getByRole('button', { name: 'Add', exact: true })
    // The selector asks for the line just added: while the third is being added two stand there,
    // so only the new one can end the wait. This needs a list that is empty at the start.
    times.push(await slowly(() => waitAfterPress(add, `#new-drug-orders li:nth-child(${line})`)))
  }
  return times
}

async function open(page: Page, slowly: Slowly): Promise<number> {
  // Leaves the medication tab, at full speed, so that the timed press has to open it anew.
  await openBoard(page, 'Diagnosis')
  const tab = page.getByRole('navigation').getByRole('button', { name: 'Medication', exact: true })
  // The wait ends with the twentieth drug of the history, not with the first sign of the tab.
  return slowly(() => waitAfterPress(tab, `.drug-history li:nth-child(${ACTIVE})`))
}

async function type(page: Page, slowly: Slowly): Promise<number[]> {
  const texts = {
    'Drug Name': 'Paracetamol 500',
    Dose: '12.5',
    Duration: '120',
    'Additional Instructions': 'With a glass of warm water',
  }
  await field(page, 'Frequency').selectOption('Twice a day')
  const times = []
  for (const [label, text] of Object.entries(texts)) {
    // The typing is given no field of its own, so the right one must have the focus first.
    await field(page, label).focus()
    times.push(...(await slowly(() => waitsOfTyping(page, text))))
  }
  return times
}

export async function run(): Promise<void> {
  const server = await builtServer(20)
  writeRecord(server.hospital)
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    await openPatient(page, PATIENT.familyName)
    await openConsultation(page)
    // Reported apart, as the later openings come back to a tab that has been shown before.
    report('opens first', await open(page, slowly), 'ms')
    // Added before the repeated openings, so that those are measured with the new lines already
    // entered.
    const adds = await addLines(page, slowly)
    const openings = []
    while (openings.length < ROUNDS) openings.push(await open(page, slowly))
    report('opens', median(openings), 'ms')
    // Typed last, because it leaves a filled form that is never added.
    report('key p95', p95(await type(page, slowly)), 'ms')
    report('add', median(adds), 'ms')
  })
}
