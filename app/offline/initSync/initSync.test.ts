/*
 * Runs the first download of a login location against a simulated server and checks what is
 * recorded for the place. Each test goes through begin, which lets the scheduler finish, sets the
 * recorded status and only then opens the page under test. The status is kept by database name and
 * then by location, so one place's result must leave the others alone.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { locationNamed } from '../../../sandbox/server/hospital/locations'
import { aDevice, type TestDevice } from '../../../tests/device/testDevice'
import { SchedulerController } from '../start/schedulerController'
import { LAUNCHER, LOGIN, setupPage } from '../testSetup'
import { InitSyncController } from './initSyncController'

const here = String(locationNamed('OPD')?.uuid)

let device: TestDevice
beforeEach(async () => {
  device = await aDevice()
  await device.logIn('nurse')
})

/** The state before this one has done its work. */
async function begin(initialSyncStatus: unknown = null, parameters = {}) {
  await setupPage(device, SchedulerController).leadsTo('initSync')
  // Written after the scheduler and before the page opens, because the controller reads it while
  // preparing and decides by it whether to download.
  device.openPage().offlineService.setItem('initialSyncStatus', initialSyncStatus)
  const page = setupPage(device, InitSyncController, parameters)
  return {
    ...page,
    status: () => page.services.offlineService.getItem('initialSyncStatus'),
    endsAs: (outcome: string) => vi.waitFor(() => expect(page.controller.outcome).toBe(outcome), { timeout: 10_000 }),
  }
}

it.each([
  ['a finished download', { Zanvik: { [here]: 'complete' } }],
  ['the text of an earlier version', 'complete'],
])('opens the launcher after %s', async (_, initialSyncStatus) => {
  const { asked, leadsTo, status } = await begin(initialSyncStatus)
  await leadsTo(LAUNCHER)
  // Nothing is requested, and the plain text is turned into the form that names database and
  // location.
  expect([asked(), status()]).toEqual([[], { Zanvik: { [here]: 'complete' } }])
})

// Without preparedFor the parameter differs from the login location, so the markers are prepared
// again; the request for 'category' gives that away.
it.each([
  ['just after the login has prepared the markers', null, { preparedFor: here }, false],
  ['after a failed attempt, whose markers may be of another place', { Zanvik: { [here]: 'notComplete' } }, {}, true],
])('downloads %s', async (_, before, parameters, asksForMarkers) => {
  const { asked, endsAs, status } = await begin(before, parameters)
  await endsAs('complete')
  expect([asked().includes('category'), status()]).toEqual([asksForMarkers, { Zanvik: { [here]: 'complete' } }])
  expect(await device.store.getPatientByUuid(device.server.hospital.population.uuidAt(0))).toHaveProperty('patient')
})

it.each([
  ['home', 404],
  ['clinical', 404],
  ['registration', 503],
])('does not call a device ready without the configuration of %s (%i)', async (module, refusal) => {
  // The download itself gets past a refused configuration. The check of the stored configurations
  // afterwards is what must fail.
  device.server.faults.add({ request: `*/${module}.json`, status: refusal })
  const { endsAs, status } = await begin()
  await endsAs('notComplete')
  expect(status()).toEqual({ Zanvik: { [here]: 'notComplete' } })
})

it('notes a failed download beside those of other places, says why, and leads back to the login', async () => {
  device.server.faults.add({ request: '/event-log-service/*', cut: true })
  // Another location under the same database, and the same location under another one: neither
  // entry may change.
  const others = { Zanvik: { there: 'complete' }, other_db: { [here]: 'complete' } }
  const { controller, endsAs, leadsTo, services, status, text } = await begin(others)
  await endsAs('notComplete')
  expect(status()).toEqual({ ...others, Zanvik: { there: 'complete', [here]: 'notComplete' } })
  expect(text()).toEqual([services.constants.offlineErrorMessages.networkError])
  await controller.logout()
  await leadsTo(LOGIN)
})

it('shows the progress from the first record on until the end', async () => {
  const release = device.server.faults.hold('/event-log-service/*')
  const { controller, endsAs } = await begin(null, { preparedFor: here })
  expect(controller.progress).toBeNull()
  await vi.waitFor(() => expect(controller.progress?.savedEvents).toBeGreaterThan(0), { timeout: 10_000 })
  release()
  await endsAs('complete')
  // A set outcome hides the progress, whatever the sync figures still hold.
  expect(controller.progress).toBeNull()
})
