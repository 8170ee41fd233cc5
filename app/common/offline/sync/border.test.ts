/*
 * Runs a test device against the sandbox server and checks both ends: what is left in the device's
 * queues and what the hospital then holds. The first tests deal with visits, clocks and the number
 * of requests at a time. The later ones take a record as the server has it, derive altered
 * versions with `oddities` and `oddRecords`, and let `OddNetwork` work these alterations into live
 * answers. An alteration has to be set before the push or sync that is to meet it.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { createServer, type SandboxServer } from '../../../../sandbox/server'
import type { NearServer } from '../../../../sandbox/server/adapter'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { otherHabits, standardHabits } from '../../../../sandbox/server/hospital/habits'
import { locationNamed } from '../../../../sandbox/server/hospital/locations'
import { drugs } from '../../../../sandbox/server/hospital/ordering/pharmacy'
import { blocks } from '../../../../sandbox/server/hospital/places'
import { aDevice, DATABASE, type TestDevice } from '../../../../tests/device/testDevice'
import type { EncounterTransaction } from '../../records/encounter'
import { anEncounter, anObservation, aPatient } from '../../records/testRecords'
import { DateUtil } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'

const concept = (name: string) => ({ uuid: conceptUuid(name), name })

function save(device: TestDevice, record: EncounterTransaction) {
  const { encounterUuid } = record
  return device
    .openPage()
    .eventQueue.saveAndQueue({ type: 'encounter', encounterUuid, dbName: DATABASE }, () =>
      device.store.insertEncounterData(record),
    )
}

/**
 * The events still to be sent, then those that ended in an error. `[0, 0]` means that nothing is
 * held back, `[0, 1]` that one event failed and is kept.
 */
const waiting = async (device: TestDevice) => {
  const { eventQueue } = device.openPage()
  return [await eventQueue.getCount(), await eventQueue.getErrorCount()]
}

it.each([
  ['the standard parts', standardHabits],
  ['a module in front', otherHabits],
])('takes what %s answer, and sends an untouched observation as it was', async (_, habits) => {
  const server = createServer({ patients: 3, habits })
  const device = await (await aDevice({ server })).setUp()
  const observationDateTime = '2026-12-25T09:40:12.345Z'
  const observation = anObservation('Pulse', 70, { concept: concept('Pulse'), observationDateTime })
  const patientUuid = server.hospital.population.uuidAt(0)
  await save(device, anEncounter({ encounterUuid: 'first', patientUuid, observations: [observation] }))
  expect(await device.synchronise()).toBe('succeeded')
  const stored = (await device.store.getEncounterByEncounterUuid('first'))?.encounter
  expect(stored).toMatchObject({ visitUuid: expect.any(String), orders: [], observations: [{ groupMembers: [] }] })

  // Only the disposition is new. The observation goes back just as the device stored it after the
  // first exchange.
  await save(device, { ...anEncounter(stored), disposition: { code: 'HOME' } })
  expect([await device.synchronise(), await waiting(device)]).toEqual(['succeeded', [0, 0]])
  // `toMatchObject` also compares the length of a list, so a second copy of the pulse would fail
  // here, as would one under another uuid.
  expect(server.hospital.encounters.find('first')?.observations).toMatchObject([{ uuid: observation.uuid }])
})

it.each([
  ['yesterday elsewhere, in a visit of that day and place', 'standard', 1440, false],
  ['an hour before, in the same visit', 'standard', 60, true],
  ['yesterday', 'other', 1440, false],
])('of somebody who is here since now, sends what was recorded %s, to a server with %s habits', async (...row) => {
  const [, habits, minutes, isSameVisit] = row
  // Soon after midnight an hour before would be yesterday.
  vi.useFakeTimers({ toFake: ['Date'], now: DateUtil.addSeconds(DateUtil.today(), 12 * 3600) })
  // Only `Date` is replaced, so timeouts go on running. The real clock is put back by a hook
  // because a failed expectation would skip a last line of the test.
  onTestFinished(() => void vi.useRealTimers())
  const server = createServer({ patients: 3, habits: habits === 'other' ? otherHabits : standardHabits })
  const device = await (await aDevice({ server })).setUp()
  const { encounters, population, visits } = server.hospital
  const patientUuid = population.uuidAt(0)
  const [hospital, clinic] = ['District Hospital', 'Village Clinic'].map(name => locationNamed(name)?.uuid)
  // This visit begins at the device's present time, so the encounters below all lie before its
  // start. The one of an hour before is still expected to join it.
  const open = visits.open({ patientUuid, type: 'IPD', locationUuid: hospital, start: device.time })
  const visitsOf = async (...encounterUuids: string[]) => {
    for (const [at, encounterUuid] of encounterUuids.entries()) {
      // `at` moves each further encounter back by a minute: with 60 minutes, `second` is dated 60
      // minutes ago and `first` 61. The later one is thus sent first, and the earlier one has to
      // find its visit.
      const encounterDateTime = new Date(device.time.getTime() - (minutes + at) * 60_000).toISOString()
      const where = { patientUuid, locationUuid: clinic, visitType: 'Field' }
      await save(device, anEncounter({ encounterUuid, encounterDateTime, ...where }))
      expect([await device.synchronise(), await waiting(device)]).toEqual(['succeeded', [0, 0]])
    }
    return new Set(encounterUuids.map(uuid => encounters.find(uuid)?.visitUuid))
  }
  const entered = await visitsOf('second', 'first')
  expect(entered.has(open.uuid)).toBe(isSameVisit)
  // The list expected here has one element, so it also proves that both encounters share a visit.
  // Two visits of the same kind would make a set of two and fail.
  if (habits === 'standard')
    expect([...entered].map(uuid => visits.find(uuid ?? ''))).toMatchObject([
      isSameVisit
        ? { visitType: { display: 'IPD' }, location: { display: 'District Hospital' } }
        : { visitType: { display: 'Field' }, location: { display: 'Village Clinic' } },
    ])
  expect(server.journal.sentTo('log')).toEqual([])
})

it('a consultation from a clock that runs ahead arrives once its time has come, and the error log says why it waits', async () => {
  const server = createServer({ patients: 3 })
  const device = await (await aDevice({ server })).setUp()
  const patientUuid = server.hospital.population.uuidAt(0)
  // Ten minutes ahead of the device's time. Moving that time on by 601 seconds below leaves the
  // encounter one second in the past.
  const encounterDateTime = new Date(device.time.getTime() + 600_000).toISOString()
  await save(device, anEncounter({ encounterUuid: 'ahead', patientUuid, encounterDateTime }))
  expect([await device.synchronise(), await waiting(device)]).toEqual(['failed', [0, 1]])
  const told = JSON.stringify(server.journal.sentTo('log').map(({ body }) => body))
  expect(told).toContain('Encounter datetime cannot be in the future')
  device.time = new Date(device.time.getTime() + 601_000)
  expect([await device.synchronise(), await waiting(device)]).toEqual(['succeeded', [0, 0]])
})

it('asks for the files of a few areas at a time, however many there are', async () => {
  const server = createServer({ patients: 60, patientsPerFile: 5 })
  let [open, most] = [0, 0]
  const network: NearServer['app'] = {
    async fetch(request, connection) {
      if (!request.url.includes('/vellico/')) return server.app.fetch(request, connection)
      // `open` counts the requests under way and `most` keeps its peak.
      most = Math.max(most, ++open)
      // The delay makes requests overlap. Without it one could be over before the next begins, and
      // the peak would say nothing about the limit.
      await new Promise(resolve => setTimeout(resolve, 5))
      return Promise.resolve(server.app.fetch(request, connection)).finally(() => open--)
    },
  }
  const device = await (await aDevice({ server, network })).setUp()
  const filters = blocks.map(({ code }) => code)
  await device.store.insertMarker('patient', null, filters)
  await device.openPage().offlineSyncService.sync(true)
  // The first value makes sure that there are more areas than the limit, since otherwise a peak of
  // 2 would prove nothing. The peak must be exactly 2: 1 would mean that the files are fetched one
  // after another.
  expect([filters.length > 2, most]).toEqual([true, 2])
})

type Alter = (record: unknown) => unknown

/** The record once for each of its members, at any depth, and each way in which that member can be odd. */
function* oddities(record: unknown, within = ''): Generator<[string, Alter]> {
  // Of a list only the first element is visited, which stands for the others. `{ a: [{ b: 1 }] }`
  // gives `/a`, `/a/0` and `/a/0/b`, each with three oddities, so nine in all.
  if (typeof record !== 'object' || record === null) return
  for (const [name, value] of Object.entries(record).slice(0, Array.isArray(record) ? 1 : undefined)) {
    const place = `${within}/${name}`
    // Turns a change of one member into a change of the record around it. Each level of the
    // recursion wraps the change once more, so it starts from the whole answer and finds its way
    // down by name. Just the levels on that way are copied, and the record passed in stays as it
    // was.
    const alter =
      (change: Alter): Alter =>
      whole => {
        const copy = Array.isArray(whole) ? [...whole] : { ...(whole as object) }
        return Object.assign(copy, { [name]: change((whole as Record<string, unknown>)[name]) })
      }
    const other = typeof value === 'object' && value !== null ? 'text' : { odd: 7 }
    // The third oddity is of the wrong type: text in place of an object or list, an object in
    // place of anything else. Its label, `string` or `object`, ends the name of the case, and the
    // filter in `oddRecords` relies on that. `undefined` drops out of an object when the answer
    // becomes JSON.
    for (const [odd, replacement] of Object.entries({ null: null, missing: undefined, [`${typeof other}`]: other }))
      yield [`${place} ${odd}`, alter(() => replacement)]
    for (const [inner, change] of oddities(value, place)) yield [inner, alter(change)]
  }
}

/** The same in fewer records: each has one odd member in every part, such as the observations. */
function oddRecords(record: object = {}): [string, Alter][] {
  // `/observations/0/comment null` belongs to the part `observations`. Top-level members that hold
  // plain values share the part with the empty name, so they are altered one at a time.
  const partOf = ([place]: [string, Alter]) => {
    const name = place.split(/[/ ]/)[1] ?? ''
    return typeof (record as Record<string, unknown>)[name] === 'object' ? name : ''
  }
  // Values and the visit are the server's to say, and the device sends them back: the server would refuse its own.
  const others = [...oddities(record)].filter(
    ([place]) => !/^.(encounterU|u)uid|\/value \w+$|\/(visitUuid|groupMembers\/0\/voided) object$/.test(place),
  )
  // Parts of 4 and 9 oddities make 9 records: the first four have one of each part, the other five
  // only one of the longer part. Two oddities of the same part never meet, because the second
  // might have to reach into a member that the first has just made null.
  const parts = [...groupBy(others, partOf).values()]
  return Array.from({ length: Math.max(...parts.map(({ length }) => length)) }, (_, at) => {
    const chosen = parts.flatMap(part => part.slice(at, at + 1))
    return [
      chosen.map(([place]) => place).join(', '),
      whole => chosen.reduce((altered, [, alter]) => alter(altered), whole),
    ]
  })
}

/** Alters the answers that name one of the records, as long as it is asked to. */
class OddNetwork {
  /**
   * The key is a piece of text looked for in the address and the posted body. Keys such as
   * `odd-1-` end in a dash so that they aren't found in `odd-12-`.
   */
  readonly alterations = new Map<string, Alter>()

  constructor(private readonly server: SandboxServer) {}

  fetch: NearServer['app']['fetch'] = async (request, connection) => {
    // A body can be read only once, and the server still needs it, so a clone is read here.
    const posted = request.method === 'POST' ? await request.clone().text() : ''
    const answer = await this.server.app.fetch(request, connection)
    const [, alter] = [...this.alterations].find(([uuid]) => `${request.url} ${posted}`.includes(uuid)) ?? []
    // Failures and answers from other addresses, such as the log, pass unaltered.
    if (!alter || !answer.ok || !/encounter|patient/.test(request.url)) return answer
    return Response.json(alter(await answer.json()))
  }
}

async function prepare() {
  const server = createServer({ patients: 3 })
  const network = new OddNetwork(server)
  const device = await (await aDevice({ server, network })).setUp()
  return { device, network, server, patientUuid: server.hospital.population.uuidAt(0) }
}

/**
 * Has a member in each kind of part, with a group among the observations, so that the oddities
 * derived from it reach down to group members, orders and diagnoses.
 */
const fullEncounter = (encounterUuid: string, patientUuid: string, drug: number) =>
  anEncounter({
    encounterUuid,
    patientUuid,
    observations: [
      anObservation('Vitals', null, {
        concept: concept('Vitals'),
        groupMembers: [anObservation('Pulse', 70, { concept: concept('Pulse') })],
      }),
    ],
    orders: [{ concept: concept('Haemoglobin') }],
    drugOrders: [{ drug: { uuid: drugs[drug]?.uuid ?? '' }, duration: 5, durationUnits: 'Day(s)' }],
    zanvikDiagnoses: [{ freeTextAnswer: 'Tired', order: 'PRIMARY', certainty: 'PRESUMED' }],
    disposition: { code: 'ADMIT' },
  })

describe('an odd member in an answer of the server', () => {
  it('leaves nothing unsent, and no test is ordered twice', async () => {
    const { device, network, server, patientUuid } = await prepare()
    const doctor = server.hospital.accounts.find(({ username }) => username === 'doctor')
    // Saved at the server directly, without the device, to learn which members its record has.
    const sample = doctor && server.hospital.saveEncounter(fullEncounter('sample', patientUuid, 0), doctor)
    const cases = oddRecords(sample)
    for (const [place, [, alter]] of cases.entries()) {
      // Every case has a patient of its own, so that its orders don't meet those of another case.
      const patient = aPatient({ uuid: `patient ${place}` })
      server.hospital.patients.write(patient)
      network.alterations.set(`odd-${place}-`, alter)
      await save(device, fullEncounter(`odd-${place}-`, patient.uuid, 1))
    }
    const page = device.openPage()
    // However odd the answer to it was, each encounter must have left the queue.
    expect([await page.offlinePush(), await waiting(device)]).toEqual(['succeeded', [0, 0]])

    network.alterations.clear()
    // From here the server answers plainly again, but the device still holds what it took from the
    // odd answers. Editing and sending those copies shows whether they did harm.
    for (const place of cases.keys()) {
      const stored = (await device.store.getEncounterByEncounterUuid(`odd-${place}-`))?.encounter
      // An encounter that the device lacks is not edited. It keeps `ADMIT` at the server and
      // therefore turns up in `wrong`.
      if (stored) await save(device, { ...stored, encounterTypeUuid: null, disposition: { code: 'HOME' } })
    }
    await page.offlinePush()
    // The result of the first push isn't looked at: what it leaves behind may go with the second,
    // after which nothing may wait.
    await page.offlinePush()
    expect(await waiting(device)).toEqual([0, 0])
    const wrong = cases.flatMap(([name], place) => {
      const { disposition, drugOrders, orders } = server.hospital.encounters.find(`odd-${place}-`) ?? {}
      // Orders that were stopped, or that only stop another one, don't count. A test that was sent
      // twice leaves two here, and its case is listed by name.
      const tests = orders?.filter(({ action, dateStopped }) => action !== 'DISCONTINUE' && !dateStopped)
      return disposition?.code === 'HOME' && tests?.length === 1 && drugOrders?.length === 1 ? [] : [name]
    })
    expect(wrong).toEqual([])
  }, 120_000)

  it('leaves no new patient unsent', async () => {
    const { device, network, server } = await prepare()
    const page = device.openPage()
    const url = `${page.constants.zanvikRESTBaseURL}/patientprofile/`
    // The wrapper gives the record the shape of the server's answer. All oddities then belong to
    // the one part `patient`, so each case has a single one.
    const cases = oddRecords({ patient: server.hospital.register({ patient: aPatient({ uuid: 'sample' }) }) })
    for (const [place, [, alter]] of cases.entries()) {
      const patient = aPatient({ uuid: `odd-${place}-` })
      network.alterations.set(patient.uuid, answer => {
        const { patient: altered } = alter(answer) as { patient?: object }
        // The uuid is put back because the filter in `oddRecords` spares it only at the top level,
        // not within `patient`. Where the whole patient is null or missing, the spread adds
        // nothing and the answer holds the uuid alone.
        return { patient: { ...altered, uuid: patient.uuid } }
      })
      await page.eventQueue.saveAndQueue({ url, patientUuid: patient.uuid, dbName: DATABASE }, () =>
        device.store.createPatient({ patient }),
      )
    }
    // The count guards against a sample with so few members that the test would pass without
    // trying much.
    expect([cases.length > 50, await page.offlinePush(), await waiting(device)]).toEqual([true, 'succeeded', [0, 0]])
  })

  it.each(['encounter', 'patient'])('of an %s holds up nothing that comes after it', async kind => {
    const { device, network, server, patientUuid } = await prepare()
    const { hospital } = server
    const doctor = hospital.accounts.find(({ username }) => username === 'doctor')
    // Writes straight to the server, as if from elsewhere, and returns the record as the basis for
    // the cases.
    const write = (uuid: string) => {
      const patient = { ...hospital.patients.find(patientUuid), ...aPatient({ uuid }) }
      if (kind === 'patient') hospital.changePatient(patient)
      else if (doctor) hospital.saveEncounter({ ...fullEncounter(uuid, patientUuid, 0), drugOrders: [] }, doctor)
      return kind === 'patient' ? patient : hospital.encounters.find(uuid)
    }
    const cases = oddRecords(write('0ddc0ffe-0000-4000-8000-000000000000'))
    for (const [place, [, alter]] of cases.entries()) {
      // Counting starts at 1, since the sample already has the uuid that ends in zeros: place 0
      // gets `000000000001`.
      const uuid = `0ddc0ffe-0000-4000-8000-${String(place + 1).padStart(12, '0')}`
      write(uuid)
      network.alterations.set(uuid, alter)
    }
    // Written after the odd ones and without an alteration, so it reaches the device only if the
    // sync gets past them.
    const last = '1a57c0de-0000-4000-8000-000000000000'
    write(last)
    const page = device.openPage()
    const end = await page.offlineSyncService.sync(false).catch((failure: Error) => failure.message)
    // The sync must not pass over the odd records in silence either: it has to end with a failure
    // that says something is missing. Had it succeeded, `end` would not be this message.
    expect(end).toMatch(/^Still missing on this device/)
    const stored =
      kind === 'patient' ? device.store.getPatientByUuid(last) : device.store.getEncounterByEncounterUuid(last)
    expect(await stored).toBeDefined()
  })
})
