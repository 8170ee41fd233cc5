/** What queue and store add to the time that the network takes to carry a day's consultations. */
import assert from 'node:assert/strict'
import type { Page } from '@playwright/test'
import type { EncounterDraft, EncounterTransaction } from '../../app/common/records/encounter'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { conceptUuid } from '../../sandbox/server/hospital/dictionary'
import { core, V1 } from '../../sandbox/server/http/paths'
import { withBrowser } from '../measuring/browser'
import { report } from '../measuring/figures'
import { sized } from '../measuring/size'
import type { PushPage } from './pushPage/main'

declare const pushPage: PushPage

/**
 * This is also the number of patients in each hospital, so draft n goes to the patient at index n
 * and no index is used twice.
 */
const ENCOUNTERS = sized(500, 5)
const DELAY = 100
const MEASURED = {
  Pulse: 80,
  Temperature: 37,
  Systolic: 120,
  Diastolic: 80,
  'Respiratory Rate': 16,
  'Oxygen Saturation': 97,
  'Pain Score': 2,
  Height: 160,
  Weight: 52,
  BMI: 20,
}

const concept = (name: string) => ({ uuid: conceptUuid(name), name, dataType: 'Numeric' })

/**
 * The drafts differ only in their patient. Each has ten numeric observations, a diagnosis, a drug
 * order and one further order, so every encounter is about as much work to send as the next.
 */
const consultation = (patientUuid: string): EncounterDraft => ({
  patientUuid,
  encounterType: 'Consultation',
  observations: Object.entries(MEASURED).map(([name, value]) => ({ concept: concept(name), value })),
  zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED' }],
  drugOrders: [{ drugNonCoded: 'Ginger tea', duration: 5, durationUnits: 'Day(s)' }],
  orders: [{ concept: concept('Haemoglobin') }],
})

/**
 * Looks at the path alone, so it fits both the journal's records and its requests.
 */
const isEncounter = ({ path }: { readonly path: string }) => path.endsWith('/zanvikencounter')

/** Works in a browser app in which the day's consultations wait to be sent to this hospital. */
async function withUnsentDay(
  { app, hospital, signIn }: SandboxServer,
  work: (page: Page, uuids: readonly string[]) => Promise<void>,
): Promise<void> {
  const served = await serveBuiltPage('bench/offline/pushPage', app)
  await withBrowser(async profile => {
    // The session comes as one `name=value` text. `sendBare` can send that as a header as it
    // stands, but the browser takes name and value apart, and needs them before the page is
    // opened.
    const [name = '', value = ''] = signIn('doctor').split('=')
    await profile.addCookies([{ name, value, url: served.address }])
    const page = await profile.newPage()
    await page.goto(served.address)
    const drafts = Array.from({ length: ENCOUNTERS }, (_, number) => consultation(hospital.population.uuidAt(number)))
    // Saving ends before `work` begins, so a caller that times the push inside `work` does not
    // count the time to fill the queue.
    await work(page, await page.evaluate(all => pushPage.save(all), drafts))
  })
  await served.close()
}

/** What the app posts, for the script to post the same. */
async function rehearse(): Promise<EncounterTransaction[]> {
  // This hospital gets no delay, as the run is not timed and only its recorded bodies are used.
  const server = createServer({ patients: ENCOUNTERS })
  await withUnsentDay(server, async page => void (await page.evaluate(() => pushPage.push())))
  return server.journal.records.filter(isEncounter).map(({ body }) => body as EncounterTransaction)
}

function slowServer(): SandboxServer {
  const server = createServer({ patients: ENCOUNTERS })
  // The pattern covers the reads as well as the posts, and both slow hospitals are made here, so
  // app and script wait under the same rule.
  server.faults.add({ request: '/openmrs/*', delay: DELAY, afterStoring: true })
  return server
}

/** Asks for the patient of each encounter, posts it, and keeps nothing. */
async function sendBare(address: string, Cookie: string, encounters: readonly EncounterTransaction[]): Promise<void> {
  // One request follows another, so the delays add up: 500 encounters make 1,000 requests in a
  // row.
  for (const encounter of encounters) {
    const post = {
      method: 'POST',
      headers: { Cookie, 'Content-Type': 'application/json' },
      body: JSON.stringify(encounter),
    }
    const patient = `${address}${V1}/patient/${encounter.patientUuid}?v=custom:(uuid,voided)`
    // Reading the answer to its end keeps the whole transfer within the measured time. The status
    // is not looked at here; `run` finds a refused request by its counts.
    await (await fetch(patient, { headers: { Cookie } })).json()
    await (await fetch(`${address}${core}/zanvikencounter`, post)).json()
  }
}

async function timed<T>(work: () => Promise<T>) {
  const start = performance.now()
  const answer = await work()
  return { answer, seconds: (performance.now() - start) / 1000 }
}

/** How many posts and reads have succeeded. */
const requestsTo = ({ journal }: SandboxServer) => {
  // Loading the page's own files is left out by the path, and a request that failed or was refused
  // by the status.
  const good = journal.requests.filter(({ path, status }) => path.startsWith('/openmrs') && status === 200)
  return { posts: good.filter(isEncounter).length, reads: good.filter(({ method }) => method === 'GET').length }
}

/**
 * App and script run at the same time, each with a hospital of its own, so that both meet the same load on the machine.
 */
export async function run(): Promise<void> {
  // This must come first, because the script can only post what the app has already put together
  // for the same patients.
  const posts = await rehearse()
  const [ofApp, ofScript] = [slowServer(), slowServer()]
  const scriptAddress = await ofScript.listen()
  await withUnsentDay(ofApp, async (page, uuids) => {
    // Both start together, but each is timed to its own end, so the slower one does not lengthen
    // the other's figure.
    const [app, bare] = await Promise.all([
      timed(() => page.evaluate(() => pushPage.push())),
      timed(() => sendBare(scriptAddress, ofScript.signIn('doctor'), posts)),
    ])
    // The checks stand before the reports, so a run that lost or repeated a request ends with an
    // error and gives no figures. With 500 encounters, each hospital must have answered exactly
    // 500 posts and 500 reads.
    assert.deepEqual(app.answer, { result: 'succeeded', isEmpty: true })
    assert.deepEqual(requestsTo(ofApp), { posts: ENCOUNTERS, reads: ENCOUNTERS })
    assert.deepEqual(requestsTo(ofScript), requestsTo(ofApp))
    assert.equal(await page.evaluate(all => pushPage.countAnswered(all), uuids), ENCOUNTERS)
    report('push', app.seconds, 's')
    report('bare script', bare.seconds, 's')
    // If the app took 66 s and the script 60 s, this reports 1.1.
    report('ratio', app.seconds / bare.seconds, 'x')
  })
  await ofScript.close()
}
