// @vitest-environment node
import { describe, expect, it, vi } from 'vitest'
import { nativeObjects } from '../../../../../sandbox/tablet/nativeObjects'
import { otherShell } from '../../../../../tests/device/otherShell'
import type { PatientProfile } from '../../../records/patient'
import { anEncounter, anObservation, aPatient, people } from '../../../records/testRecords'
import { memoryDatabases } from '../core/memoryDatabases'
import { AndroidDbService } from './androidDbService'

/**
 * A tablet whose databases outlive the app: they are made once, and each `start` puts a new
 * `AndroidDbService` on top of them. Only the methods of `AndroidOfflineService` are counted
 * against `room`.
 */
async function aTablet() {
  const objects = otherShell(nativeObjects(await memoryDatabases()))
  const shell = objects.AndroidOfflineService
  let room = Number.POSITIVE_INFINITY
  const methods = Object.entries(shell).map(([name, method]) => [
    name,
    (...args: unknown[]) => {
      // Reads cost nothing, as the name is tested first. With room for 2, the first two writes
      // pass and the third finds 0 and throws before the method runs, as does each write after it.
      if (/^(create|delete|insert)/.test(name) && room-- <= 0) throw new Error('Full')
      return Reflect.apply(method, shell, args)
    },
  ])
  const services = {
    ...objects,
    AndroidOfflineService: Object.fromEntries(methods),
    constants: { hostURL: '', visitUrl: '/visit' },
    eventLogService: { getDataForUrl: vi.fn().mockRejectedValue(new Error('No network')) },
    offlineService: { getItem: () => null, setItem: () => undefined },
  }
  return {
    /** The app starts, by default after somebody has made room. */
    async start(writes = Number.POSITIVE_INFINITY): Promise<AndroidDbService> {
      room = writes
      const store = new AndroidDbService(services)
      // Opening the second database is what mends a save that was broken off, so `writes` also
      // limits the mending.
      for (const name of ['metaData', 'Zanvik']) store.init(await store.initSchema(name))
      return store
    },
    leaveRoomFor(writes: number): void {
      room = writes
    },
  }
}

/**
 * The uuid of an observation contains its value: correcting 72 to 80 replaces 'one 72' by 'one 80'
 * and does not overwrite the same row.
 */
const encounter = (uuid: string, ...values: number[]) =>
  anEncounter({
    encounterUuid: uuid,
    observations: values.map(value => ({ ...anObservation('Pulse', value), uuid: `${uuid} ${value}` })),
  })

/**
 * The patient's uuid and identifier stay the same, so a second save with another national id is a
 * correction.
 */
const patient = (nationalId: string): PatientProfile => ({
  patient: aPatient({ uuid: people.meena.uuid, identifier: 'ZAN1', nationalId }),
})

describe('a disk that is full from some write on', () => {
  // Reads the values twice, from the encounter itself and from the separate look-up of
  // observations, so a half-done save shows as a difference between them.
  const ofEncounters = async (store: AndroidDbService) => [
    (await store.getEncounterByEncounterUuid('one'))?.encounter.observations?.map(({ value }) => value) ?? [],
    (await store.getObservationsFor({ patientUuid: people.meena.uuid, conceptNames: ['Pulse'], visitUuids: [] })).map(
      ({ observation }) => observation.value,
    ),
  ]
  // The two searches show whether the old or the new national id can be found, beside what the
  // record itself says.
  const ofPatient = async (store: AndroidDbService) => [
    (await store.getPatientByUuid(people.meena.uuid))?.patient.identifiers?.map(({ identifier }) => identifier),
    (await store.search({ identifier: '77-1' })).data.pageOfResults.length,
    (await store.search({ identifier: '77-2' })).data.pageOfResults.length,
  ]

  it.each([
    [
      'a new encounter',
      undefined,
      (store: AndroidDbService) => store.insertEncounterData(encounter('one', 80)),
      ofEncounters,
    ],
    [
      'a corrected encounter',
      (store: AndroidDbService) => store.insertEncounterData(encounter('one', 72)),
      (store: AndroidDbService) => store.insertEncounterData(encounter('one', 80, 81)),
      ofEncounters,
    ],
    [
      'a corrected patient',
      (store: AndroidDbService) => store.createPatient(patient('77-1')),
      (store: AndroidDbService) => store.createPatient(patient('77-2')),
      ofPatient,
    ],
  ])('keeps %s only when it is told as saved', async (_, before, save, read) => {
    let isSaved = false
    for (let round = 0; round < 32; round++) {
      // Pairs 0 to 7 writes during the save with 0 to 3 at the next start: round 13 gives 3 and 1.
      const [writes, atNextStart] = [Math.floor(round / 4), round % 4]
      const tablet = await aTablet()
      const store = await tablet.start()
      await before?.(store)
      const earlier = await read(store)
      tablet.leaveRoomFor(writes)
      isSaved = await save(store).then(
        () => true,
        () => false,
      )
      // This start may run out of room while mending and must still not reject; the one after it
      // has room to finish.
      await tablet.start(atNextStart)
      const next = await tablet.start()
      const found = await read(next)
      // Saving again with room shows what the complete save reads like, for comparison with
      // `found`.
      await save(next)
      const saved = await read(next)
      // The first three values are equal on both sides by design, so that a failure names its
      // round.
      expect([writes, atNextStart, isSaved, found]).toEqual([writes, atNextStart, isSaved, isSaved ? saved : earlier])
    }
    // Holds the result of the last round, with 7 writes. Without it the test could pass with no
    // save ever succeeding.
    expect(isSaved).toBe(true)
  })

  it('leaves what it has broken off to the next start, also when another window writes meanwhile', async () => {
    const tablet = await aTablet()
    const [store, other] = [await tablet.start(), await tablet.start()]
    tablet.leaveRoomFor(2)
    await store.insertEncounterData(encounter('one', 80))
    tablet.leaveRoomFor(Number.POSITIVE_INFINITY)
    await other.insertEncounterData(encounter('two', 90))
    // The save resolved after two writes: encounter 'one' has its 80, but the look-up of
    // observations finds only the 90 of the other window. The 80 follows at the next start.
    expect(await ofEncounters(other)).toEqual([[80], [90]])
    expect((await ofEncounters(await tablet.start()))[1]).toEqual([90, 80])
  })

  it('does not bring back a patient who was deleted after a correction that it has broken off', async () => {
    const tablet = await aTablet()
    const store = await tablet.start()
    await store.createPatient(patient('77-1'))
    tablet.leaveRoomFor(2)
    await store.createPatient(patient('77-2'))
    tablet.leaveRoomFor(Number.POSITIVE_INFINITY)
    // The deletion is itself a save, of a voided profile. The next start must not finish the
    // earlier correction on top of it.
    await store.createPatient({ patient: { ...patient('77-2').patient, voided: true } })
    expect(await (await tablet.start()).getPatientByUuid(people.meena.uuid)).toBeUndefined()
  })
})
