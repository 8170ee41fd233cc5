import { beforeEach, expect, it, vi } from 'vitest'
import { aDevice, DATABASE, type TestDevice } from '../../../tests/device/testDevice'
import type { PushEvent } from '../../common/offline/queue/pushEvent'
import { anEncounter, aPatient } from '../../common/records/testRecords'
import type { HomeServices } from '../homeServices'
import { ErrorLogController } from './errorLogController'

let device: TestDevice
let services: HomeServices
let controller: ErrorLogController

beforeEach(async () => {
  device = await aDevice()
  services = device.openPage<HomeServices>()
  controller = new ErrorLogController(services)
})

it('shows the newest failure first, with its trace read', async () => {
  vi.spyOn(services.offlineDbService, 'getAllLogs').mockResolvedValue([
    { uuid: 'old', logDateTime: '2026-12-25T08:00:00Z', stackTrace: 'no JSON' },
    { uuid: 'new', logDateTime: '2026-12-26T08:00:00Z', stackTrace: '{"errorMessage":"x"}' },
  ] as never)
  await controller.errors.run()
  expect(controller.errors.value?.errorLogs).toMatchObject([
    { uuid: 'new', stackTrace: { errorMessage: 'x' } },
    { uuid: 'old', stackTrace: 'no JSON' },
  ])
})

it('never takes a failed read for an empty log', async () => {
  vi.spyOn(services.offlineDbService, 'getAllLogs').mockRejectedValueOnce(new Error('locked'))
  await expect(controller.errors.run()).rejects.toThrow('locked')
  expect(controller.errors.state).toBe('failed')
  await controller.errors.run()
  expect(controller.errors.state).toBe('empty')
})

it('tells of each patient of whom the server refuses a record, although the log of it has been sent', async () => {
  const seen = aPatient({ givenName: 'Asha', identifier: 'ZAN1' })
  const registered = aPatient({ givenName: 'Asha', identifier: 'ZAN2' })
  for (const patient of [seen, registered]) await device.store.createPatient({ patient })
  await device.store.insertEncounterData(anEncounter({ encounterUuid: 'refused', patientUuid: seen.uuid }))
  await device.store.insertEncounterData(anEncounter({ encounterUuid: 'of nobody', patientUuid: 'voided' }))
  await device.store.insertEncounterData(anEncounter({ encounterUuid: 'without her', patientUuid: registered.uuid }))
  const encounter = { type: 'encounter', encounterUuid: 'refused', dbName: DATABASE } as const
  const refusals: readonly [event: PushEvent, refusal?: string][] = [
    [encounter, 'Drug is retired'],
    [{ ...encounter, encounterUuid: 'of nobody' }],
    [{ ...encounter, encounterUuid: 'without her' }, 'Dose is missing'],
    [{ url: '/patientprofile/', patientUuid: registered.uuid, dbName: DATABASE }, 'Number is taken'],
    [{ ...encounter, encounterUuid: 'without her' }, 'Dose is missing'],
    [{ ...encounter, dbName: 'Ward_db' }],
    [{ type: 'Error', uuid: 'log', dbName: DATABASE }],
  ]
  const { eventQueue } = services
  for (const [event, refusal] of refusals)
    await eventQueue.remember(await eventQueue.addToErrorQueue(event), { refusal })
  await controller.errors.run()
  const { isMoreElsewhere, patients = [] } = controller.errors.value?.refused ?? {}
  expect(isMoreElsewhere).toBe(true)
  expect(patients.map(({ identifier, address, reasons }) => [identifier, address, ...reasons])).toEqual([
    ['ZAN1', `../clinical/index.html#/default/patient/${seen.uuid}/dashboard`, 'Drug is retired'],
    [undefined, '../clinical/index.html#/default/patient/voided/dashboard'],
    ['ZAN2', `../registration/index.html#/patient/${registered.uuid}`, 'Dose is missing', 'Number is taken'],
  ])
})
