/** What queue and store add to the time that the network takes to carry a day's consultations. */
import assert from 'node:assert/strict'
import type { EncounterDraft, EncounterTransaction } from '../../app/common/records/encounter'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { conceptUuid } from '../../sandbox/server/hospital/dictionary'
import { core, V1 } from '../../sandbox/server/http/paths'
import { withBrowser } from '../measuring/browser'
import { report } from '../measuring/figures'
import type { PushPage } from './pushPage/main'

declare const pushPage: PushPage

const ENCOUNTERS = 500
const DELAY = 100
const MEASURED = [
  'Pulse',
  'Temperature',
  'Systolic',
  'Diastolic',
  'Respiratory Rate',
  'Oxygen Saturation',
  'Pain Score',
  'Height',
  'Weight',
  'BMI',
]

const concept = (name: string) => ({ uuid: conceptUuid(name), name, dataType: 'Numeric' })

const consultation = (patientUuid: string): EncounterDraft => ({
  patientUuid,
  encounterType: 'Consultation',
  observations: MEASURED.map((name, number) => ({ concept: concept(name), value: 40 + number })),
  zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED' }],
  drugOrders: [{ drugNonCoded: 'Ginger tea', duration: 5, durationUnits: 'Day(s)' }],
  orders: [{ concept: concept('Haemoglobin') }],
})

function slowServer(): SandboxServer {
  const server = createServer({ patients: ENCOUNTERS })
  server.faults.add({ request: '/openmrs/*', delay: DELAY, afterStoring: true })
  return server
}

/** Posts each encounter and reads its visit, and keeps nothing. */
async function sendBare(address: string, Cookie: string, encounters: readonly EncounterTransaction[]): Promise<void> {
  for (const encounter of encounters) {
    const post = {
      method: 'POST',
      headers: { Cookie, 'Content-Type': 'application/json' },
      body: JSON.stringify(encounter),
    }
    const { visitUuid } = await (await fetch(`${address}${core}/zanvikencounter`, post)).json()
    await (await fetch(`${address}${V1}/visit/${visitUuid}`, { headers: { Cookie } })).json()
  }
}

async function timed<T>(work: () => Promise<T>) {
  const start = performance.now()
  const answer = await work()
  return { answer, seconds: (performance.now() - start) / 1000 }
}

/** Each hospital names its visits differently, so their reads are only counted. */
const requestsTo = ({ journal }: SandboxServer) => ({
  posts: journal.records.map(({ path, body, status }) => ({ path, body, status })),
  reads: journal.requests.filter(
    ({ method, path, status }) => method === 'GET' && path.startsWith('/openmrs') && status === 200,
  ).length,
})

/**
 * App and script run at the same time, each with a hospital of its own, so that both meet the same load on the machine.
 */
export async function run(): Promise<void> {
  const [ofApp, ofScript] = [slowServer(), slowServer()]
  const served = await serveBuiltPage('bench/offline/pushPage', ofApp.app)
  const scriptAddress = await ofScript.listen()
  await withBrowser(async profile => {
    const [name = '', value = ''] = ofApp.signIn('doctor').split('=')
    await profile.addCookies([{ name, value, url: served.address }])
    const page = await profile.newPage()
    await page.goto(served.address)
    const drafts = Array.from({ length: ENCOUNTERS }, (_, number) =>
      consultation(ofApp.hospital.population.uuidAt(number)),
    )
    const encounters = await page.evaluate(all => pushPage.save(all), drafts)

    const [app, bare] = await Promise.all([
      timed(() => page.evaluate(() => pushPage.push())),
      timed(() => sendBare(scriptAddress, ofScript.signIn('doctor'), encounters)),
    ])
    const uuids = encounters.map(({ encounterUuid }) => encounterUuid)
    assert.deepEqual(app.answer, { result: 'succeeded', isEmpty: true })
    assert.deepEqual(requestsTo(ofApp), requestsTo(ofScript))
    assert.equal(await page.evaluate(all => pushPage.countAnswered(all), uuids), ENCOUNTERS)
    report('push', app.seconds, 's')
    report('bare script', bare.seconds, 's')
    report('ratio', app.seconds / bare.seconds, 'x')
  })
  await Promise.all([served.close(), ofScript.close()])
}
