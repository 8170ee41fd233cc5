import { asValue } from 'awilix'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { runtimeServices } from '../../common/appFramework/runtimeServices'
import { createPage } from '../../common/page/createPage'
import { pageServices } from '../../common/page/services'
import type { SyncOutcome } from '../../common/records/sync'
import { uiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { HomeServices } from '../homeServices'
import { DashboardController } from './dashboardController'

const FAILED = 'Sync Failed, Press sync button to try again'
const PENDING = 'Sync Pending, Press Sync button to Sync'
const SYNCED = 'Data Synced Successfully'
const ended = (result: SyncOutcome['result']): SyncOutcome => ({ startedAt: '2026-12-26T09:00:00Z', endedAt: '2026-12-26T09:01:00Z', result })

interface Device {
  errors?: number
  events?: number
  outcome?: SyncOutcome | null
  logs?: readonly object[]
  extensions?: readonly object[]
}

async function launcher({ errors = 0, events = 0, outcome = null, logs = [], extensions = [] }: Device = {}) {
  const schedulerService = { sync: vi.fn(), stopSync: vi.fn() }
  const navigation = { reloadPage: vi.fn(), openPage: vi.fn() }
  const { services } = createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, {
    appService: asValue({ getAppDescriptor: () => ({ getExtensions: () => extensions }) }),
    eventQueue: asValue({ getErrorCount: async () => errors, getCount: async () => events }),
    locationService: asValue({
      getAllByTag: async () => ({
        data: {
          results: [
            { uuid: 'ward', display: 'Ward 7' },
            { uuid: 'opd', display: 'OPD' },
          ],
        },
      }),
    }),
    navigation: asValue(navigation),
    offlineDbService: asValue({ getAllLogs: async () => logs }),
    schedulerService: asValue(schedulerService),
    spinner: asValue({ forPromise: (promise: unknown) => promise }),
  })
  services.offlineService.setAppPlatform('chrome-app')
  services.offlineService.setItem('syncOutcome', outcome)
  const controller = new DashboardController(services)
  controller.start()
  await vi.waitFor(() => expect([controller.syncStatusMessage, controller.locations.length]).not.toEqual(['', 0]))
  return { controller, services, schedulerService, navigation }
}

beforeEach(() => localStorage.clear())

describe('the status of synchronisation', () => {
  it.each([
    ['nothing waits and none has run yet', {}, SYNCED, 'success'],
    ['the last run has succeeded', { outcome: ended('succeeded') }, SYNCED, 'success'],
    ['the last run has failed, with nothing left to send', { outcome: ended('failed') }, FAILED, 'fail'],
    ['the last run had no connection', { outcome: ended('offline') }, PENDING, 'pending'],
    ['the page of the last run was closed', { outcome: { startedAt: '2026-12-26T09:00:00Z' } }, PENDING, 'pending'],
    ['something waits', { events: 1, outcome: ended('succeeded') }, PENDING, 'pending'],
    ['something was refused', { errors: 1, events: 1, outcome: ended('succeeded') }, FAILED, 'fail'],
  ])('when %s', async (_, device: Device, text, style) => {
    const { controller } = await launcher(device)
    expect([controller.syncStatusMessage, controller.statusStyleCode]).toEqual([text, style])
  })

  it('follows a run from the press to its end, and reads its time', async () => {
    const { controller, services, schedulerService } = await launcher()
    expect(controller.lastSyncTime).toBeNull()
    controller.sync()
    await vi.waitFor(() => expect(controller.statusStyleCode).toBe('inProgress'))
    expect([controller.isBusy, schedulerService.sync.mock.calls]).toEqual([true, [[{ delay: 1000, repeat: 1 }]]])
    services.pageEvents.emit('schedulerStage', 'STAGE 1')
    services.offlineService.setItem('syncOutcome', ended('failed'))
    services.offlineService.setItem('lastSyncTime', new Date(2026, 11, 22, 17, 40, 12).toISOString())
    services.pageEvents.emit('schedulerStage', null)
    await vi.waitFor(() => expect(controller.syncStatusMessage).toBe(FAILED))
    expect([controller.isBusy, controller.lastSyncTime]).toEqual([false, 'Tuesday, December 22nd 2026, 17:40:12'])
  })

  it('starts one new periodic job when a run asks for it', async () => {
    const { services, schedulerService } = await launcher()
    services.pageEvents.emit('schedulerStage', null, true)
    expect([schedulerService.stopSync, schedulerService.sync].map(call => call.mock.calls)).toEqual([[[]], [[]]])
  })
})

it('offers the error log while something is in it', async () => {
  const { controller } = await launcher({ logs: [{}] })
  await vi.waitFor(() => expect(controller.errorsInSync).toBe(true))
})

it('shows the buttons that the connection allows', async () => {
  const extensions = [{ id: 'always' }, { id: 'online', exclusiveOnlineModule: true }, { id: 'offline', exclusiveOfflineModule: true }]
  const { controller } = await launcher({ extensions })
  const shown = () => controller.appExtensions.filter(extension => controller.isVisibleExtension(extension)).map(({ id }) => id)
  const connection = vi.spyOn(navigator, 'onLine', 'get')
  connection.mockReturnValue(true)
  expect(shown()).toEqual(['always', 'online'])
  connection.mockReturnValue(false)
  expect(shown()).toEqual(['always', 'offline'])
})

it('changes the location in the cookie alone', async () => {
  const { controller, services, navigation } = await launcher()
  services.offlineService.setItem('LoginInformation', { currentLocation: { uuid: 'opd' } })
  controller.onLocationChange('ward')
  expect(services.$zanvikCookieStore.get('zanvik.user.location')).toEqual({ name: 'Ward 7', uuid: 'ward' })
  expect(services.offlineService.getItem('LoginInformation')).toEqual({ currentLocation: { uuid: 'opd' } })
  expect(navigation.reloadPage).toHaveBeenCalledTimes(1)
})

it('removes the app only when the person agrees', async () => {
  const { controller, services, navigation } = await launcher()
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  controller.clearStorage('Sure?')
  expect([confirm.mock.calls, navigation.openPage.mock.calls]).toEqual([[['Sure?']], []])
  controller.clearStorage('Sure?')
  expect([navigation.openPage.mock.calls, services.pageStorage.getItem('uninstallConfirmed')]).toEqual([[['index.html#/uninstalled']], 'true'])
})
