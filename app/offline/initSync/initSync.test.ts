import { expect, it, vi } from 'vitest'
import { HttpFailure, NO_ANSWER } from '../../common/page/http/http'
import { LAUNCHER, LOGIN, setupPage } from '../testSetup'
import { InitSyncController } from './initSyncController'

const LoginInformation = { username: 'nurse', currentLocation: { uuid: 'here', display: 'Village Clinic' } }
const begin = async (setup: Parameters<typeof setupPage>[0]) => {
  const page = await setupPage({ rows: ['home'], ...setup, entries: { LoginInformation, ...setup.entries } })
  const controller = new InitSyncController(page.services)
  controller.start()
  return { ...page, controller, status: () => page.services.offlineService.getItem('initialSyncStatus') }
}

it.each([
  ['a finished download', { Zanvik: { here: 'complete' } }],
  ['the text of an earlier version', 'complete'],
])('opens the launcher after %s', async (_, initialSyncStatus) => {
  const { calls, ends, status } = await begin({ entries: { initialSyncStatus } })
  await ends(LAUNCHER)
  expect([calls, status()]).toEqual([['databases', LAUNCHER], { Zanvik: { here: 'complete' } }])
})

it.each([
  ['just after the login has prepared them', { parameters: { isPrepared: true } }, ['databases', 'download true']],
  [
    'after a failed attempt, with markers that may be of another place',
    { entries: { initialSyncStatus: { Zanvik: { here: 'notComplete' } } } },
    ['databases', 'markers', 'download true'],
  ],
])('downloads %s', async (_, setup, expected) => {
  const { calls, controller, ends, status } = await begin(setup)
  await ends('download true')
  expect(calls).toEqual(expected)
  await vi.waitFor(() => expect([controller.outcome, status()]).toEqual(['complete', { Zanvik: { here: 'complete' } }]))
})

it('does not call a device ready whose launcher has no configuration', async () => {
  const { controller, status } = await begin({ rows: [] })
  await vi.waitFor(() =>
    expect([controller.outcome, status()]).toEqual(['notComplete', { Zanvik: { here: 'notComplete' } }]),
  )
})

it('notes a failed download beside those of other places, says why, and leads back to the login', async () => {
  const others = { Zanvik: { there: 'complete' }, other_db: { here: 'complete' } }
  const failures = { download: new HttpFailure(NO_ANSWER, undefined, '/events') }
  const { calls, controller, ends, services, status, text } = await begin({
    entries: { initialSyncStatus: others },
    failures,
  })
  await ends('download true')
  await vi.waitFor(() => expect(controller.outcome).toBe('notComplete'))
  expect(status()).toEqual({ Zanvik: { there: 'complete', here: 'notComplete' }, other_db: { here: 'complete' } })
  expect(text()).toEqual([services.constants.offlineErrorMessages.networkError])
  await controller.logout()
  expect(calls.at(-1)).toBe(LOGIN)
})

it('shows the progress from the first record on until the end', async () => {
  const { controller, ends, services } = await begin({ parameters: { isPrepared: true } })
  expect(controller.progress).toBeNull()
  services.initSyncInfo.begin(['patient'])
  services.initSyncInfo.expectMore('patient', 200)
  services.initSyncInfo.saved('patient', 50)
  expect(controller.progress).toEqual({ savedEvents: 50, totalEvents: 200 })
  await ends('download true')
  await vi.waitFor(() => expect(controller.progress).toBeNull())
})
