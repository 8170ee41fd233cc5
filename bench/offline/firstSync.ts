/**
 * How soon a new browser app has its patients, and all records; what storing adds to the time that reading the event
 * log takes; and what the app adds to the work of a tablet's shell.
 */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Hono } from 'hono'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { createServer } from '../../sandbox/server'
import { conceptNamed } from '../../sandbox/server/hospital/dictionary'
import { locationNamed } from '../../sandbox/server/hospital/locations'
import { findChromium, QUIET } from '../../tools/chromium'
import { inTime } from '../measuring/browser'
import { report } from '../measuring/figures'
import { sized } from '../measuring/size'
import type { Figures, Task } from './firstSyncPage/main'

const PATIENTS = sized(10_000, 60)
const EVENTS = sized(5000, 20)
const ROUNDS = sized(10, 2)

const PAGE = 'bench/offline/firstSyncPage'

/** The hospital, and what the page asks for beside the requests of the app. */
function aHospital(measures: Task['measures'], told: EventEmitter) {
  const { app, hospital } = createServer({ patients: PATIENTS, tablet: PAGE })
  const { accounts, log, population } = hospital
  const nurse = accounts.find(({ username }) => username === 'nurse')
  const location = locationNamed('OPD')
  assert(nurse && location)
  const lastEncounterEvent = measures === 'all' ? undefined : randomUUID()
  if (lastEncounterEvent) log.append('encounter', { uuid: lastEncounterEvent, category: 'start', object: '/' })
  const patients = Array.from({ length: PATIENTS }, (_, number) => population.uuidAt(number))
  const task: Task = {
    measures,
    location,
    providerUuid: nurse.providerUuid,
    lastEncounterEvent,
    patients,
    pastEncounters: measures === 'all' ? patients.flatMap((_, number) => hospital.encounters.pastOf(number)) : [],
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
    .post('/bench/figures', async request => {
      told.emit('figures', await request.req.json())
      return request.body(null, 204)
    })
    .all('*', request => app.fetch(request.req.raw, request.env))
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
    return await Promise.race([inTime(end), closed.then(() => assert.fail('The browser has closed'))])
  } finally {
    browser.kill()
    await closed
    rmSync(profile, { recursive: true, force: true })
  }
}

/** In a new device of a new hospital. */
async function measure<Name extends keyof Figures>(name: Name): Promise<Figures[Name]> {
  const told = new EventEmitter()
  const end = once(told, 'figures')
  const { address, close } = await serveBuiltPage(PAGE, aHospital(name, told))
  const [figures] = await inUndrivenBrowser(address, end)
  await close()
  if ('failure' in figures) throw new Error(figures.failure)
  return figures
}

export async function run(): Promise<void> {
  const { all } = await measure('all')
  const { patients, firstFound, events, bare } = await measure('patients')
  const tablet = await measure('tablet')
  report('patients', patients, 's')
  report('first patient found', firstFound, 's')
  report('all records', all, 's')
  report('events', events, 's')
  report('bare page', bare, 's')
  report('ratio', events / bare, 'x')
  report('patients on a tablet', tablet.patients, 's')
  report('bare calls of its shell', tablet.bare, 's')
  report('tablet ratio', tablet.patients / tablet.bare, 'x')
}
