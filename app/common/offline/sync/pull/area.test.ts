import { afterEach, describe, expect, it, vi } from 'vitest'
import { createServer } from '../../../../../sandbox/server'
import type { Account } from '../../../../../sandbox/server/hospital/accounts'
import type { Hospital } from '../../../../../sandbox/server/hospital/hospital'
import { locationNamed } from '../../../../../sandbox/server/hospital/locations'
import { addressOf, villages } from '../../../../../sandbox/server/hospital/places'
import { Dice, uuidOf } from '../../../../../sandbox/server/hospital/seed'
import { aDevice, platforms, type TestDevice } from '../../../../../tests/device/testDevice'
import type { PatientRecord, PersonRecord } from '../../../records/patient'
import { anEncounter } from '../../../records/testRecords'
import { InitialSyncStatus } from '../../initialSyncStatus'

const PATIENTS = 30

afterEach(() => vi.restoreAllMocks())

const areaNamed = (village: string) => villages.find(({ name }) => name === village)?.parent?.code

/** What people do at the server. The devices of one area hear only of a part of it. */
class Colleagues {
  private count = 0

  constructor(
    private readonly hospital: Hospital,
    private readonly dice: Dice,
  ) {}

  get patients(): readonly PatientRecord[] {
    const { patients, population } = this.hospital
    return Array.from({ length: PATIENTS }, (_, number) => patients.find(population.uuidAt(number)) as PatientRecord)
  }

  work(): void {
    const patient = this.dice.pick(this.patients)
    this.count++
    const kinds = [this.rename, this.move, this.move, this.treat, this.treat, this.join, this.remove]
    const change = patient.voided ? this.restore : this.dice.pick(kinds)
    change(patient)
  }

  private readonly remove = (patient: PatientRecord) => this.hospital.changePatient({ ...patient, voided: true })

  private readonly restore = (patient: PatientRecord) => this.hospital.changePatient({ ...patient, voided: false })

  private readonly rename = (patient: PatientRecord) =>
    this.edit(patient, { names: [{ ...patient.person.names?.[0], givenName: `Name ${this.count}` }] })

  private readonly move = (patient: PatientRecord) =>
    this.edit(patient, { addresses: [addressOf(this.dice.pick(villages))] })

  private readonly treat = ({ uuid: patientUuid }: PatientRecord) => {
    const encounter = anEncounter({ encounterUuid: uuidOf('later encounter', this.count), patientUuid })
    this.hospital.saveEncounter(encounter, this.hospital.accounts[0] as Account)
  }

  /** Her encounters go along to another patient. */
  private readonly join = (patient: PatientRecord) => {
    const other = this.dice.pick(this.patients.filter(each => !each.voided && each !== patient))
    for (const { encounterUuid } of this.hospital.encounters.of(patient.uuid))
      this.hospital.amend(
        each => each.encounterUuid === encounterUuid,
        each => ({ ...each, patientUuid: other.uuid }),
      )
    this.remove(patient)
    this.hospital.changePatient(other)
  }

  private edit(patient: PatientRecord, changes: Partial<PersonRecord>): void {
    this.hospital.changePatient({ ...patient, person: { ...patient.person, ...changes } })
  }
}

it.each(platforms)('%s gets the patients of the area to which the hospital has moved its location', async platform => {
  const server = createServer({ patients: PATIENTS })
  const device = await aDevice({ platform, server })
  await device.setUp('nurse', 'Village Clinic')
  const { population } = server.hospital
  const areas = (await device.store.getMarker('patient'))?.filters ?? []
  const areaOf = (number: number) => population.villageAt(number).parent?.code ?? ''
  const elsewhere = Array.from({ length: PATIENTS }, (_, number) => number).find(each => !areas.includes(areaOf(each)))
  const number = Number(elsewhere)
  const isStored = async () => Boolean(await device.store.getPatientByUuid(population.uuidAt(number)))
  const before = await isStored()
  const results = [{ ...locationNamed('Village Clinic'), ...addressOf(population.villageAt(number)) }]
  server.faults.add({ request: 'GET *v1/location', status: 200, body: { results } })
  await device.openPage().offlinePull()
  expect([before, await isStored()]).toEqual([false, true])
})

describe('a device that an earlier version has set up', () => {
  const own = areaNamed('Kafalgaon')
  const forget = (device: TestDevice) => device.openPage().offlineService.setItem('loginLocationAreas', null)
  const areasOf = async ({ store }: TestDevice) => (await store.getMarker('patient'))?.filters

  it.each(platforms)(
    'for a place of a similar name gets the patients of its own, in every database, on %s',
    async platform => {
      const server = createServer({ patients: PATIENTS })
      const device = await aDevice({ platform, server })
      const wrong = villages.find(({ name }) => name === 'Rampur')
      const body = [{ uuid: wrong?.uuid, name: 'Naya Kafalgaon', parent: null }]
      const mendServer = server.faults.add({ request: 'GET *EntriesWithParents.form', status: 200, body })
      await device.setUp('nurse', 'Village Clinic')
      const before = await areasOf(device)
      forget(device)
      mendServer()
      await device.openPage().offlinePull()
      expect([before, await areasOf(device)]).toEqual([[areaNamed('Rampur')], [areaNamed('Rampur'), own]])

      const page = device.openPage()
      await device.store.initSchema('Other')
      page.offlineService.setItem('currentDbName', 'Other')
      new InitialSyncStatus(page, 'Other', locationNamed('Village Clinic')?.uuid).record('complete')
      await device.store.insertMarker('patient', null, [String(areaNamed('Rampur'))])
      await device.openPage().offlinePull()
      expect(await areasOf(device)).toEqual([areaNamed('Rampur'), own])
    },
  )

  it.each([
    ['an odd answer', { status: 200, body: [{}] }],
    ['a refusal', { status: 403 }],
  ])(
    'goes on after %s, and is not filled with everybody when the server no longer finds its place',
    async (_, fault) => {
      const server = createServer({ patients: PATIENTS })
      const device = await aDevice({ server })
      await device.setUp('nurse', 'Village Clinic')
      forget(device)
      const mendServer = server.faults.add({ request: 'GET *EntriesWithParents.form', ...fault })
      const page = device.openPage()
      const told = vi.spyOn(page.messagingService, 'showMessage')
      await page.offlinePull()
      expect(told).not.toHaveBeenCalled()
      mendServer()
      server.faults.add({ request: 'GET */filter/markers/*', status: 200, body: { patient: [], encounter: [] } })
      await device.openPage().offlinePull()
      expect(await areasOf(device)).toEqual([own])
    },
  )
})

const seeds = [5, 6, 9]

it.each(platforms.flatMap(platform => seeds.map(seed => ({ platform, seed }))))(
  'a device has what the server has of the patients of its area, whatever happens there ($platform, $seed)',
  async ({ platform, seed }) => {
    const dice = new Dice('area', seed)
    const server = createServer({ patients: PATIENTS })
    const { encounters, patients } = server.hospital
    const colleagues = new Colleagues(server.hospital, dice)
    const device = await aDevice({ platform, server })
    await device.setUp('nurse', 'Village Clinic')
    const areas = (await device.store.getMarker('patient'))?.filters ?? []

    for (let round = 0; round < 4; round++) {
      for (let changes = dice.number(3, 10); changes > 0; changes--) colleagues.work()
      const request = dice.pick(['GET *v1/patient/*', 'GET *zanvikencounter/*', 'GET *v1/encounter', 'GET *v1/visit/*'])
      const reconnect = server.faults.add({ request, cut: true })
      // Whether it gets as far as that request is left to chance.
      await device
        .openPage()
        .offlinePull()
        .catch(() => undefined)
      reconnect()
    }
    await device.openPage().offlinePull()

    const due = colleagues.patients.filter(each => !each.voided && areas.includes(patients.areaOf(each) ?? ''))
    const atServer = due.map(({ uuid, person }) => [
      person.names?.[0]?.givenName,
      person.addresses?.[0]?.cityVillage,
      encounters
        .of(uuid)
        .map(each => each.encounterUuid)
        .sort(),
    ])
    const onDevice = due.map(async ({ uuid }) => {
      const person = (await device.store.getPatientByUuid(uuid))?.patient.person
      const stored = await device.store.getEncountersByPatientUuid(uuid)
      const known = stored.map(({ encounter }) => encounter.encounterUuid).sort()
      return [person?.names?.[0]?.givenName, person?.addresses?.[0]?.cityVillage, known]
    })
    expect(due.length).toBeGreaterThan(0)
    expect(await Promise.all(onDevice)).toEqual(atServer)
    expect(await device.store.getPostponedObjects()).toEqual([])
  },
)
