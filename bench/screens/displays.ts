/**
 * How soon each large display control is painted on a slow device, for a patient with a long record of which all is
 * asked for.
 */
import { cpSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { Chart, drug, obs, vitals } from '../../sandbox/server/hospital/cases/chart'
import { conceptNamed } from '../../sandbox/server/hospital/dictionary'
import { medicines } from '../../sandbox/server/hospital/dictionary/medicines'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import { inventedResult } from '../../sandbox/server/hospital/ordering/laboratory'
import { Dice } from '../../sandbox/server/hospital/seed'
import { openPatient } from '../../tests/clinicalSteps'
import { median, report } from '../measuring/figures'
import { waitAfterPress } from '../measuring/painted'
import { sized } from '../measuring/size'
import { builtServer, withBrowserApp } from './browserApp'

const ROUNDS = sized(5, 1)
/**
 * Sets the length of the record, how many visits each control is asked for, and which element the
 * selectors wait for. The three must agree, or a wait would end too early or never.
 */
const numberOfVisits = sized(60, 3)
const PATIENT = {
  givenName: 'Devaki',
  familyName: 'Luitel',
  gender: 'F',
  identifier: 'ZAN100900',
  ageInDays: 20_000,
} as const

/** In each visit 34 observations, 15 lab values and two or three drug orders. */
function writeRecord(hospital: Hospital): void {
  const chart = new Chart(hospital, PATIENT)
  const all = conceptNamed('All_Tests_and_Panels').setMembers ?? []
  // Panels are left out, so that each name stands for one value. The lab results are taken as
  // drawn when column 15 is there, so fewer than 15 tests would leave that wait without an end.
  const tests = all.filter(({ set }) => !set).slice(0, 15)
  for (let visit = 0; visit < numberOfVisits; visit++) {
    // From the oldest to the newest, two weeks apart: with 60 visits the first was 60 × 14 = 840
    // days ago and the last 14.
    const [dice, daysAgo] = [new Dice('long record', visit), (numberOfVisits - visit) * 14]
    // A function, because each visit calls it twice and each call throws the dice anew.
    const taken = () => vitals(dice.number(58, 110), 37, dice.number(100, 160), dice.number(60, 100))
    const nutrition = obs('Nutrition', [obs('Weight', dice.number(50, 60)), obs('Height', 155), obs('BMI', 23)])
    // Moves three places along the medicines with each visit and begins again at their end: visit
    // 0 takes places 0 and 1, visit 1 takes 3, 4 and 5, visit 2 takes 6 and 7.
    const drugs = Array.from(
      { length: 2 + (visit % 2) },
      (_, place) => medicines[(visit * 3 + place) % medicines.length],
    )
    chart.consultation(daysAgo, {
      observations: [taken(), taken(), nutrition],
      drugOrders: drugs.map(each => drug(each?.name ?? '', 10)),
    })
    const resultOf = (name: string) => [name, name.startsWith('Stool') ? 'None seen' : inventedResult(name, dice)]
    chart.tested(chart.at(daysAgo, 20), Object.fromEntries(tests.map(({ name }) => resultOf(name.name))))
  }
}

interface Measured {
  readonly section: object
  /** Pressed as soon as it is there. */
  readonly opens?: string
  /** There when all is drawn. */
  readonly shows: string
}

/**
 * The key names the tab, the title of its section and the line in the report. Each selector in
 * shows points at the last thing to be drawn, such as the fold of visit 60, or row 60 and column
 * 15 of the lab results.
 */
const CONTROLS: Readonly<Record<string, Measured>> = {
  observations: {
    section: { isObservation: true, dashboardConfig: { conceptNames: ['Vitals', 'Nutrition'], numberOfVisits } },
    shows: `.fold:nth-of-type(${numberOfVisits})`,
  },
  'lab results': {
    section: { type: 'labOrders', dashboardConfig: { numberOfVisits } },
    opens: '.fold:first-child button[aria-expanded=false]',
    shows: `.grid-of-values tr:nth-child(${numberOfVisits}) td:nth-of-type(15)`,
  },
  treatments: {
    section: { type: 'treatment', dashboardConfig: { numberOfVisits } },
    shows: `.treatments:nth-of-type(${numberOfVisits})`,
  },
  graph: {
    section: {
      type: 'observationGraph',
      config: {
        yAxisConcepts: ['Systolic', 'Diastolic', 'Pulse'],
        xAxisConcept: 'observationDateTime',
        numberOfVisits,
      },
    },
    shows: '.line-chart canvas',
  },
}

/** The sample's, with a tab for each control and an empty one to start from. */
function configurationIn(folder: string): string {
  // Answers a pair of key and settings, as Object.fromEntries() needs it below.
  const tab = (name: string, ...sections: object[]) => [
    name,
    { translationKey: name, displayByDefault: true, sections },
  ]
  const tabs = Object.entries(CONTROLS).map(([name, { section }]) =>
    tab(name, { ...section, title: name, displayType: 'Full-Page' }),
  )
  // The copy has to come first, because it brings a dashboard.json of its own that would replace
  // the one written next.
  cpSync('zanvik_config', folder, { recursive: true })
  writeFileSync(
    join(folder, 'openmrs/apps/clinical/dashboard.json'),
    JSON.stringify(Object.fromEntries([tab('nothing'), ...tabs])),
  )
  return folder
}

const tabOf = (page: Page, name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true })

/** Runs in the page. */
function pressOnceThere(selector: string): void {
  // Playwright sends this function to the page as text, so it can use only its argument and what
  // the page has. It acts on the next change of the document, not on an element that is already
  // there. It stops watching before it clicks, so that the changes the click makes cannot lead to
  // a second one.
  const observer = new MutationObserver(() => {
    const button = document.querySelector<HTMLElement>(selector)
    if (button) observer.disconnect()
    button?.click()
  })
  observer.observe(document, { childList: true, subtree: true })
}

export async function run(): Promise<void> {
  const server = await builtServer(20, built => configurationIn(join(built, 'configuration')))
  // Before the browser app is set up, so that its first synchronisation brings the whole record to
  // the device.
  writeRecord(server.hospital)
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    await openPatient(page, PATIENT.familyName)
    for (const [name, { opens, shows }] of Object.entries(CONTROLS)) {
      const times = []
      while (times.length < ROUNDS) {
        // Set up before the timed press, so that opening the fold is part of the measured wait. It
        // has to be repeated in each round, because it stops after one click.
        if (opens) await page.evaluate(pressOnceThere, opens)
        times.push(await slowly(() => waitAfterPress(tabOf(page, name), shows)))
        await tabOf(page, 'nothing').click()
        // The old drawing must be gone before the next round, or the selector would find it at
        // once and the wait would be close to nothing.
        await page.locator('.control').waitFor({ state: 'detached' })
      }
      report(name, median(times), 'ms')
    }
  })
}
