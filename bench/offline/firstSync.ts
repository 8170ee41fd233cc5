/** How soon a new browser app has its patients, and what storing adds to the time that reading the event log takes. */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Hono } from 'hono'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { conceptNamed } from '../../sandbox/server/hospital/dictionary'
import { locationNamed } from '../../sandbox/server/hospital/locations'
import { findChromium, QUIET } from '../../tools/chromium'
import { report } from '../measuring/figures'
import { sized } from '../measuring/size'
import type { Figures, Task } from './firstSyncPage/main'

const PATIENTS = sized(10_000, 60)
const EVENTS = sized(5000, 20)
const ROUNDS = sized(10, 2)

/** What the page asks the hospital for, beside the requests of the app. */
function hospitalRoutes({ app, hospital }: SandboxServer) {
  const { accounts, log, population } = hospital
  const nurse = accounts.find(({ username }) => username === 'nurse')
  const location = locationNamed('OPD')
  assert(nurse && location)
  // The past encounters are left out: they would be a second, much larger download beside the one that is measured.
  const lastEncounterEvent = randomUUID()
  log.append('encounter', { uuid: lastEncounterEvent, category: 'start', object: '/' })
  const patients = Array.from({ length: PATIENTS }, (_, number) => population.uuidAt(number))
  const task: Task = {
    location,
    providerUuid: nurse.providerUuid,
    lastEncounterEvent,
    patients,
    rounds: ROUNDS,
    searchText: population.at(0).identifier,
  }

  /** Somebody is weighed: an encounter of 1.2 KB, in a visit of its own. */
  const weigh = (patientUuid: string) => {
    const encounterUuid = randomUUID()
    const observations = [{ concept: { uuid: conceptNamed('Weight').uuid, name: 'Weight' }, value: 52 }]
    hospital.saveEncounter({ encounterUuid, patientUuid, observations }, nurse)
    return encounterUuid
  }
  const waiting = patients.slice(0, EVENTS)
  return new Hono()
    .get('/bench/task', request => request.json(task))
    .get('/bench/encounters', request => request.json(waiting.splice(0, EVENTS / ROUNDS).map(weigh)))
    .on(['GET', 'DELETE'], '*', request => app.fetch(request.req.raw, request.env))
}

/**
 * A driving tool would follow every request, which takes longer than the request itself and would flatter the ratio.
 */
async function inUndrivenBrowser<T>(address: string, end: Promise<T>): Promise<T> {
  const profile = mkdtempSync(join(tmpdir(), 'zanvik-profile-'))
  const options = ['--headless', '--no-sandbox', `--user-data-dir=${profile}`, ...QUIET]
  // Its helper processes share the pipe, so that it closes only when the last of them has let go of the profile.
  const browser = spawn(findChromium() ?? 'chromium', [...options, address], { stdio: ['ignore', 'ignore', 'pipe'] })
  browser.stderr.resume()
  const closed = once(browser, 'close')
  try {
    return await Promise.race([end, closed.then(() => assert.fail('The browser has closed'))])
  } finally {
    browser.kill()
    await closed
    rmSync(profile, { recursive: true, force: true })
  }
}

export async function run(): Promise<void> {
  const routes = hospitalRoutes(createServer({ patients: PATIENTS }))
  const told = new Promise<Figures | { failure: string }>(resolve =>
    routes.post('/bench/figures', async request => {
      resolve(await request.req.json())
      return request.body(null, 204)
    }),
  )
  const { address, close } = await serveBuiltPage('bench/offline/firstSyncPage', routes)
  const figures = await inUndrivenBrowser(address, told)
  await close()
  if ('failure' in figures) throw new Error(figures.failure)
  report('patients', figures.patients, 's')
  report('first patient found', figures.firstFound, 's')
  report('events', figures.events, 's')
  report('bare page', figures.bare, 's')
  report('ratio', figures.events / figures.bare, 'x')
}
