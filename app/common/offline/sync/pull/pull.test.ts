// @vitest-environment node
import { beforeEach, describe, expect, it } from 'vitest'
import { createServer, type SandboxServer } from '../../../../../sandbox/server'
import { locationNamed } from '../../../../../sandbox/server/hospital/locations'
import type { PatientRecord } from '../../../records/patient'
import { DATABASE, type DevicePage, platforms, TestDevice } from '../testDevice'

const PATIENTS = 120

let server: SandboxServer
let device: TestDevice
let page: DevicePage

/** A device on which a nurse has logged in and which knows what to download. */
async function prepare(platform: (typeof platforms)[number]) {
  server = createServer({ patients: PATIENTS, patientsPerFile: 20 })
  device = await TestDevice.make(server, platform)
  const nurse = server.hospital.accounts.find(({ username }) => username === 'nurse')
  const clinic = locationNamed('OPD')
  if (!nurse || !clinic) throw new Error('The hospital has neither nurse nor OPD')
  device.logIn('nurse', nurse.providerUuid, clinic)
  await device.openSession('nurse', 'Nurse123')
  page = device.openPage()
  await page.offlineReferenceDataInitialization(true)
  await page.offlineLocationInitialization()
  server.journal.clear()
}

const patientAt = (number: number): PatientRecord => server.hospital.patients.find(server.hospital.population.uuidAt(number)) as PatientRecord
const givenName = (patient: PatientRecord | undefined) => patient?.person.names?.[0]?.givenName
const stored = async (uuid: string) => (await device.store.getPatientByUuid(uuid))?.patient
const asked = (path: string) => server.journal.requests.filter(request => request.path.includes(path))
const storedPatients = async () => {
  const all = await Promise.all(Array.from({ length: PATIENTS }, (_, number) => stored(patientAt(number).uuid)))
  return all.filter(Boolean).length
}

function rename(patient: PatientRecord, name: string) {
  const names = [{ ...patient.person.names?.[0], givenName: name }]
  server.hospital.changePatient({ ...patient, person: { ...patient.person, names } })
}

describe.each(platforms)('the download on %s', platform => {
  beforeEach(() => prepare(platform))

  it('fills a new device from patient files and the event log, and afterwards reads only what has changed', async () => {
    await page.offlinePull(true)
    expect(await storedPatients()).toBe(PATIENTS)
    const [encounter] = server.hospital.encounters.of(patientAt(0).uuid)
    expect(await device.store.getEncounterByEncounterUuid(encounter?.encounterUuid ?? '')).toMatchObject({ encounter: { visitUuid: encounter?.visitUuid } })
    expect(await device.store.getVisitByUuid(encounter?.visitUuid ?? '')).toBeDefined()
    const { savedEvents, totalEvents, categories } = page.initSyncInfo
    expect([savedEvents, categories.patient?.savedEventsCount]).toEqual([totalEvents, PATIENTS])
    expect(page.offlineService.getItem('syncOutcome')).toMatchObject({ result: 'succeeded' })

    await page.offlinePull()
    server.journal.clear()
    rename(patientAt(3), 'Sunita')
    await page.offlinePull()
    expect(asked('/v1/patient/')).toHaveLength(1)
    expect(givenName(await stored(patientAt(3).uuid))).toBe('Sunita')
  })

  it('takes a broken first download up where it ended', async () => {
    server.faults.add({ request: 'GET *vellico/patient', times: 3, delay: 1 })
    server.faults.add({ request: 'GET *vellico/patient', cut: true })
    await expect(page.offlinePull(true)).rejects.toMatchObject({ status: -1 })
    const before = await storedPatients()
    expect(before).toBeGreaterThan(0)
    expect((await device.store.getMarker('patient'))?.lastReadEventUuid).toBeNull()
    expect(page.offlineService.getItem('syncOutcome')).toMatchObject({ result: 'offline' })

    server.faults.clear()
    server.journal.clear()
    await device.openPage().offlinePull(true)
    expect(await storedPatients()).toBe(PATIENTS)
    expect(asked('vellico/patient').filter(({ path }) => path.endsWith('/patient')).length).toBeLessThan(PATIENTS / 20 + 4)
  })

  it('leaves a record with an unsent change as it is, and fetches it once that change is sent', async () => {
    await page.offlinePull(true)
    const { uuid } = patientAt(5)
    const local = (await stored(uuid)) as PatientRecord
    const event = { url: `/patientprofile/${uuid}`, patientUuid: uuid, dbName: DATABASE }
    const edited = { ...local, person: { ...local.person, names: [{ ...local.person.names?.[0], givenName: 'Edited here' }] } }
    await page.eventQueue.saveAndQueue(event, () => device.store.createPatient({ patient: edited }))
    rename(patientAt(5), 'Edited there')
    rename(patientAt(6), 'Renamed')
    await page.offlinePull()
    expect([givenName(await stored(uuid)), givenName(await stored(patientAt(6).uuid))]).toEqual(['Edited here', 'Renamed'])

    const item = await page.eventQueue.consumeFromEventQueue()
    if (item) await page.eventQueue.removeFromQueue(item)
    await page.offlinePull()
    expect([givenName(await stored(uuid)), await device.store.getPostponedObjects()]).toEqual(['Edited there', []])
  })

  it('stops a category at an object that cannot be read, lets the others go on, and begins there again', async () => {
    await page.offlinePull(true)
    await page.offlinePull()
    for (const number of [1, 2, 3]) rename(patientAt(number), `Name ${number}`)
    const refused = patientAt(2).uuid
    server.faults.add({ request: `GET *patient/${refused}`, status: 500 })
    const restarts: unknown[] = []
    page.pageEvents.on('schedulerStage', (stage, restart) => restarts.push([stage, restart]))
    await expect(page.offlinePull()).rejects.toMatchObject({ status: 500 })
    expect(restarts).toEqual([[null, true]])
    expect(givenName(await stored(patientAt(1).uuid))).toBe('Name 1')
    expect(givenName(await stored(patientAt(3).uuid))).not.toBe('Name 3')
    expect(await device.store.getAllLogs()).toMatchObject([{ responseStatus: 500 }])
    expect(await page.eventQueue.getCount()).toBe(1)

    server.faults.clear()
    await page.offlinePull()
    expect(givenName(await stored(patientAt(3).uuid))).toBe('Name 3')
  })

  it('notes and reports what the store refuses, and goes on', async () => {
    await page.offlinePull(true)
    const [owner, other] = [patientAt(1), patientAt(2)]
    server.hospital.changePatient({ ...other, identifiers: owner.identifiers })
    rename(patientAt(3), 'After it')
    await page.offlinePull()
    expect(givenName(await stored(patientAt(3).uuid))).toBe('After it')
    expect(await device.store.getPostponedObjects()).toMatchObject([{ category: 'patient', uuid: other.uuid }])
    expect(await device.store.getAllLogs()).toMatchObject([{ stackTrace: expect.stringContaining('already in use') }])

    server.hospital.changePatient(other)
    await page.offlinePull()
    expect(await device.store.getPostponedObjects()).toEqual([])
  })
})
