import { expect, it } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { conceptUuid } from '../../../../sandbox/server/hospital/dictionary'
import { otherHabits, standardHabits } from '../../../../sandbox/server/hospital/habits'
import { aDevice, DATABASE } from '../../../../tests/device/testDevice'
import type { EncounterTransaction } from '../../records/encounter'
import { anEncounter, anObservation } from '../../records/testRecords'

it.each([
  ['the standard parts', standardHabits],
  ['a module in front', otherHabits],
])('takes what %s answer, and sends an untouched observation as it was', async (_, habits) => {
  const server = createServer({ patients: 3, habits })
  const device = await (await aDevice({ server })).setUp()
  const { eventQueue } = device.openPage()
  const save = (record: EncounterTransaction) =>
    eventQueue.saveAndQueue({ type: 'encounter', encounterUuid: 'first', dbName: DATABASE }, () =>
      device.store.insertEncounterData(record),
    )
  const observation = anObservation('Pulse', 70, {
    concept: { uuid: conceptUuid('Pulse'), name: 'Pulse' },
    observationDateTime: '2026-12-25T09:40:12.345Z',
  })
  const patientUuid = server.hospital.population.uuidAt(0)
  await save(anEncounter({ encounterUuid: 'first', patientUuid, observations: [observation] }))
  expect(await device.synchronise()).toBe('succeeded')
  const stored = (await device.store.getEncounterByEncounterUuid('first'))?.encounter
  expect(stored).toMatchObject({ visitUuid: expect.any(String), orders: [], observations: [{ groupMembers: [] }] })

  await save({ ...anEncounter(stored), disposition: { code: 'HOME' } })
  expect([await device.synchronise(), await eventQueue.getCount(), await eventQueue.getErrorCount()]).toEqual([
    'succeeded',
    0,
    0,
  ])
  expect(server.hospital.encounters.find('first')?.observations).toMatchObject([{ uuid: observation.uuid }])
})
