/** The page of a patient with ten enrolments of six states and five attributes, in the browser app on a slow device. */
import assert from 'node:assert/strict'
import type { Page } from '@playwright/test'
import type { SandboxServer } from '../../sandbox/server'
import { programs } from '../../sandbox/server/hospital/programs/catalogue'
import { enrolInThePast } from '../../sandbox/server/hospital/programs/pastEnrolments'
import { median, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import type { Slowly } from '../measuring/slow'
import { builtServer, withBrowserApp } from './browserApp'

const ENROLMENTS = 10
const STATES = 6
const OPENINGS = sized(7, 1)

/**
 * Put on the window by watchPainting. The declaration lets callbacks that run inside the page call
 * it by name.
 */
declare const paintedAt: (selector: string, count: number) => Promise<number>

/** Runs in the page, before anything else: when the first frame with so many of these elements can be seen. */
function watchPainting(): void {
  Object.assign(window, {
    async paintedAt(selector: string, count: number) {
      // The frame comes before the count, so elements that stand there already still cost one
      // frame.
      do await new Promise(requestAnimationFrame)
      while (document.querySelectorAll(selector).length < count)
      // An animation frame callback runs before its frame is painted; the timer lets the painting
      // go first, so that the clock is read after it.
      await new Promise(done => setTimeout(done))
      return performance.now()
    },
  })
}

/** All of them active, so that each is drawn whole. The hospital itself would allow one for each program. */
function enrolMany({ hospital, faults }: SandboxServer, patient: string): void {
  const [tuberculosis] = programs
  const names = tuberculosis?.allWorkflows[0]?.states.slice(0, STATES).map(({ concept }) => concept.display) ?? []
  // The first state starts with the enrolment at 300 and each later one 50 nearer to today: 300,
  // 250, 200, 150, 100, 50.
  const states = Object.fromEntries(names.map((name, place) => [name, 300 - 50 * place]))
  const [user] = hospital.accounts
  assert.ok(user)
  enrolInThePast(hospital.enrolments, patient, { program: 'Tuberculosis', since: 300, states }, user, new Date())
  const [one] = hospital.enrolments.of(patient)
  // One enrolment is written to the hospital, and the page is answered with ten copies of it, told
  // apart by their uuid.
  const results = Array.from({ length: ENROLMENTS }, (_, number) => ({ ...one, uuid: `enrolment-${number}` }))
  faults.add({ request: 'GET */zanvikprogramenrollment', status: 200, body: { results } })
}

async function opening(page: Page, server: SandboxServer, slowly: Slowly) {
  // Holds back one answer that the page asks for, so that the watch below is running before the
  // last data arrive.
  const release = server.faults.hold('GET */programattributetype')
  await page.reload()
  await page.getByText('Date of Birth').waitFor()
  const drawn = await slowly(async () => {
    // Not awaited yet, since the release has to follow it. It waits for 10 × 6 = 60 lines.
    const painted = page.evaluate(lines => paintedAt('.program-states > li', lines), ENROLMENTS * STATES)
    release()
    const end = await painted
    const answers = await page.evaluate(() =>
      performance
        .getEntriesByType('resource')
        .filter(({ name }) => name.includes('/v1/') && name.includes('program'))
        .map(entry => entry.startTime + entry.duration),
    )
    // Both times are on the page's own clock. With the last answer in at 900 and the lines painted
    // at 1150, the figure is 250, free of the time on the network.
    return end - Math.max(...answers)
  })
  const edit = await slowly(() =>
    page
      .getByRole('button', { name: 'Edit' })
      .first()
      .evaluate(async (button: HTMLElement) => {
        const start = performance.now()
        // Clicked from inside the page, so that the way from the test to the browser is not
        // counted.
        button.click()
        return (await paintedAt('form.card select', 3)) - start
      }),
  )
  return { drawn, edit }
}

export async function run(): Promise<void> {
  const server = await builtServer(20)
  const patient = server.hospital.population.uuidAt(1)
  enrolMany(server, patient)
  await withBrowserApp(server, 'Clinical', async (page, slowly) => {
    // Takes effect when a document loads, so it comes before the navigation, and each reload in
    // opening runs it again.
    await page.addInitScript(watchPainting)
    await page.goto(new URL(`#/default/patient/${patient}/consultationContext`, page.url()).href)
    const times = []
    while (times.length < OPENINGS) times.push(await opening(page, server, slowly))
    report('drawn', median(times.map(({ drawn }) => drawn)), 'ms')
    report('edit', median(times.map(({ edit }) => edit)), 'ms')
  })
}
