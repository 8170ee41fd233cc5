// @vitest-environment node
import { beforeEach, describe, expect, it } from 'vitest'
import { createServer, type SandboxServer } from '../../../../../sandbox/server'
import { conceptUuid } from '../../../../../sandbox/server/hospital/dictionary'
import { drugs } from '../../../../../sandbox/server/hospital/pharmacy'
import { mergeSavedEncounter } from '../../../domain/encounterMerge'
import type { EncounterTransaction, TestOrderRecord } from '../../../records/encounter'
import type { PatientRecord } from '../../../records/patient'
import { anEncounter, anObservation, aPatient } from '../../../records/testRecords'
import type { PushEvent } from '../../queue/pushEvent'
import { DATABASE, type DevicePage, platforms, TestDevice } from '../testDevice'

let server: SandboxServer
let device: TestDevice
let page: DevicePage

async function prepare(platform: (typeof platforms)[number]) {
  server = createServer({ patients: 3 })
  device = await TestDevice.make(server, platform)
  await device.openSession('doctor', 'Doctor123')
  page = device.openPage()
  server.journal.clear()
}

const ENCOUNTERS = 'POST *zanvikencounter'
const PROFILES = 'POST *patientprofile/*'
const known = () => server.hospital.population.uuidAt(0)
const test = (name: string): TestOrderRecord => ({ concept: { uuid: conceptUuid(name), name } })
const drug = (number: number) => ({ drug: { uuid: drugs[number]?.uuid ?? '' }, duration: 5, durationUnits: 'Day(s)' })

/** Saves as a consultation does: over what is stored of the encounter. */
async function consult(changes: Partial<EncounterTransaction>, encounterUuid = 'first') {
  await page.eventQueue.saveAndQueue({ type: 'encounter', encounterUuid, dbName: DATABASE }, async () => {
    const before = (await device.store.getEncounterByEncounterUuid(encounterUuid))?.encounter
    await device.store.insertEncounterData(mergeSavedEncounter(before, anEncounter({ encounterUuid, patientUuid: known(), ...changes })))
  })
}

const base = '/openmrs/ws/rest/v1/zanvikcore/patientprofile/'
async function register(patient: PatientRecord, isNew = true) {
  const event: PushEvent = { url: isNew ? base : base + patient.uuid, patientUuid: patient.uuid, dbName: DATABASE }
  await page.eventQueue.saveAndQueue(event, () => device.store.createPatient({ patient }))
}

const atServer = (uuid = 'first') => server.hospital.encounters.find(uuid)
const standing = (encounter: EncounterTransaction | undefined) => ({
  tests: encounter?.orders?.filter(({ dateStopped, action }) => !dateStopped && action !== 'DISCONTINUE').map(({ concept }) => concept.name),
  drugs: encounter?.drugOrders?.map(order => drugs.findIndex(({ uuid }) => uuid === order.drug?.uuid)),
  observations: encounter?.observations?.map(({ value }) => value),
})
const sent = (path: string) => server.journal.sentTo(path)
const waiting = async () => [await page.eventQueue.getCount(), await page.eventQueue.getErrorCount()]

async function until(happened: () => boolean) {
  while (!happened()) await new Promise(resolve => setTimeout(resolve, 1))
}

describe.each(platforms)('the push on %s', platform => {
  beforeEach(() => prepare(platform))

  it('sends new patients, encounters and error logs in order, and takes in what the server made of them', async () => {
    const patient = aPatient({ givenName: 'Bimala' })
    await register({ ...patient, person: { ...patient.person, preferredName: patient.person.names?.[0] } })
    await consult({ patientUuid: patient.uuid, drugOrders: [drug(0)], orders: [test('Haemoglobin')], observations: [anObservation('Note', 'Cough')] })
    await page.loggingService.logSyncError('/somewhere', 500, 'Broken')
    expect(await page.offlinePush()).toBe('succeeded')
    expect(server.journal.records.map(({ path }) => path.split('/').at(-2))).toEqual(['patientprofile', 'zanvikcore', 'log'])
    expect(sent('patientprofile')[0]?.body).toMatchObject({
      relationships: [],
      patient: { person: expect.not.objectContaining({ preferredName: expect.anything() }) },
    })
    const stored = (await device.store.getEncounterByEncounterUuid('first'))?.encounter
    expect(stored).toMatchObject({ visitUuid: atServer()?.visitUuid, drugOrders: [{ uuid: atServer()?.drugOrders?.[0]?.uuid }] })
    expect(await device.store.getVisitByUuid(stored?.visitUuid ?? '')).toBeDefined()
    expect([await waiting(), await device.store.getAllLogs()]).toEqual([[0, 0], []])
  })

  describe('after a post whose answer never came', () => {
    const cutOnce = (request: string) => server.faults.add({ request, times: 1, cut: true, afterStoring: true })

    it('orders nothing twice, and sends what was recorded, changed or withdrawn since', async () => {
      await consult({ drugOrders: [drug(0)], orders: [test('Haemoglobin'), test('Blood Sugar')], observations: [anObservation('Note', 'Cough')] })
      cutOnce(ENCOUNTERS)
      expect(await page.offlinePush()).toBe('offline')
      await consult({ drugOrders: [drug(1)], orders: [test('Haemoglobin')], disposition: { code: 'ADMIT' } })
      expect(await device.openPage().offlinePush()).toBe('succeeded')
      expect(standing(atServer())).toEqual({ tests: ['Haemoglobin'], drugs: [0, 1], observations: ['Cough'] })
      expect(atServer()?.disposition).toMatchObject({ code: 'ADMIT' })
    })

    it('sends an encounter whole that the server never got', async () => {
      await consult({ drugOrders: [drug(0)] })
      server.faults.add({ request: ENCOUNTERS, times: 1, cut: true })
      await page.offlinePush()
      server.faults.add({ request: 'GET *zanvikencounter/*', times: 1, status: 500 })
      expect(await page.offlinePush()).toBe('succeeded')
      expect(standing(atServer()).drugs).toEqual([0])
    })

    it.each([
      ['cut', { cut: true }],
      ['a failure', { status: 500 }],
    ])('sends a new patient who is there already as an edit, with what was changed since: %s', async (_, fault) => {
      const patient = aPatient({ givenName: 'Bimala' })
      await register(patient)
      server.faults.add({ request: PROFILES, times: 1, afterStoring: true, ...fault })
      await page.offlinePush()
      await register({ ...patient, person: { ...patient.person, names: [{ givenName: 'Bimla' }] } }, false)
      server.faults.add({ request: `${PROFILES}${patient.uuid}`, times: 1, status: 500 })
      await page.offlinePush()
      expect(await page.offlinePush()).toBe('succeeded')
      expect(server.hospital.patients.find(patient.uuid)?.person.names?.[0]?.givenName).toBe('Bimla')
      expect(page.offlineService.getItem('patientEventsInProgress')).toEqual([])
    })
  })

  describe('a refused event', () => {
    it.each([
      { status: 409, runs: 1, goesOn: true, left: [0, 1] },
      { status: 500, runs: 1, goesOn: true, left: [0, 1] },
      { status: 401, runs: 1, goesOn: false, left: [3, 0] },
      { status: 404, runs: 1, goesOn: false, left: [3, 0] },
      { status: 403, runs: 2, goesOn: true, left: [1, 0] },
    ])('with $status in $runs run(s): the others are sent: $goesOn', async ({ status, runs, goesOn, left }) => {
      await consult({})
      await consult({}, 'second')
      server.faults.add({ request: ENCOUNTERS, times: runs, status })
      for (let run = 0; run < runs; run++) expect(await page.offlinePush()).toBe('failed')
      expect([atServer() !== undefined, atServer('second') !== undefined]).toEqual([false, goesOn])
      expect(await waiting()).toEqual(left)

      server.journal.clear()
      expect(await page.offlinePush()).toBe('succeeded')
      expect(server.journal.sentTo('zanvikencounter')[0]?.body).toMatchObject({ encounterUuid: 'first' })
      expect(await waiting()).toEqual([0, 0])
    })

    it('is sent once a run, and an error log that nobody takes holds up nothing', async () => {
      await consult({})
      server.faults.add({ request: ENCOUNTERS, status: 500 })
      server.faults.add({ request: 'POST /log/', status: 404 })
      await page.offlinePush()
      server.journal.clear()
      await page.offlinePush()
      expect([sent('zanvikencounter').length, sent('log').length]).toEqual([1, 1])
      expect(await waiting()).toEqual([1, 1])
    })
  })

  it('keeps and sends what is saved while a post is on its way, and has one post open at a time', async () => {
    await consult({ drugOrders: [drug(0)], observations: [anObservation('Note', 'Cough')] })
    server.faults.add({ request: ENCOUNTERS, times: 1, delay: 60, afterStoring: true })
    const push = page.offlinePush()
    await until(() => atServer() !== undefined)
    await consult({ drugOrders: [drug(1)] })
    const another = device.openPage().offlinePush()
    expect(sent('zanvikencounter')).toHaveLength(1)
    expect([await push, await another]).toEqual(['succeeded', 'succeeded'])
    expect(standing(atServer())).toEqual({ tests: [], drugs: [0, 1], observations: ['Cough'] })
    expect(await waiting()).toEqual([0, 0])
  })

  it('drops an event for want of its record only when the database of the event is there', async () => {
    await page.eventQueue.addToEventQueue({ type: 'Error', uuid: 'gone', dbName: DATABASE })
    await page.eventQueue.addToEventQueue({ type: 'encounter', encounterUuid: 'gone', dbName: 'Ward_db' })
    await consult({})
    expect(await page.offlinePush()).toBe('succeeded')
    expect([atServer() !== undefined, await waiting()]).toEqual([true, [1, 0]])
  })
})
