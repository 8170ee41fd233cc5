/*
 * Tests the launcher's controller in two ways. Most tests use `launcher`, which plays a chosen
 * past on real queue and status services, with stubs for the store, locations, navigation and
 * scheduler, then starts the controller. The tests of the mended file and of clocks apart use a
 * whole test device with a sandbox server, because they need real pulls. Status and errors load
 * asynchronously, so many expectations wait for them.
 */
import { asValue } from 'awilix'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { clock as serverClock } from '../../../sandbox/server/hospital/dates'
import { aDevice } from '../../../tests/device/testDevice'
import { runtimeServices } from '../../common/appFramework/runtimeServices'
import { queueServices } from '../../common/offline/queue/queueServices'
import { readClocksApart } from '../../common/offline/sync/clocksApart'
import { SyncWatch } from '../../common/offline/sync/job/syncWatch'
import { synchronise } from '../../common/offline/sync/syncOutcome'
import { createPage } from '../../common/page/createPage'
import { pageServices } from '../../common/page/services'
import type { SyncResult } from '../../common/records/sync'
import { uiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { HomeServices } from '../homeServices'
import { DashboardController } from './dashboardController'
import { launcherInitialization } from './launcherInitialization'

/**
 * Written out in full, since the style is found by words within the text: "Successfully" gives
 * 'success', "Failed" gives 'fail'. A reworded message can therefore change its colour.
 */
const FAILED = 'Sync Failed, Press sync button to try again'
const NO_ROOM = 'Sync Failed, this device has no room left. Remove other apps or files, then press Sync'
const PENDING = 'Sync Pending, Press Sync button to Sync'
const SYNCED = 'Data Synced Successfully'

/** Something that happened on the device before the launcher opened. */
type Past = (services: HomeServices) => unknown

const event = (encounterUuid: string) => ({ type: 'encounter', encounterUuid, dbName: 'OPD_db' }) as const
/**
 * Goes through the real `synchronise` with a job that only answers `result`, so the outcome is
 * recorded as in use while nothing is sent or fetched. Events saved earlier still wait afterwards.
 */
const run =
  (result: SyncResult): Past =>
  services =>
    synchronise(services, async () => result)
/**
 * A start without a result, which is what a page closed during its run leaves behind.
 */
const unfinishedRun: Past = ({ offlineService }) =>
  offlineService.setItem('syncOutcome', { startedAt: '2026-12-26T09:00:00Z' })
const save: Past = ({ eventQueue }) => eventQueue.addToEventQueue(event('saved'))
const refusal: Past = ({ eventQueue }) => eventQueue.addToErrorQueue(event('refused'))
/**
 * Refused under another database name than the stub's current 'OPD_db'; the error log has to be
 * offered all the same.
 */
const refusalElsewhere: Past = ({ eventQueue }) =>
  eventQueue.addToErrorQueue({ ...event('refused'), dbName: 'Ward 7_db' })
/**
 * Takes an event from the queue and never finishes with it. Such an event must still count as
 * waiting.
 */
const unfinishedPost: Past = ({ eventQueue }) => eventQueue.consumeFromEventQueue()
const loginElsewhere: Past = ({ offlineService }) => offlineService.setItem('syncOutcomeDbName', 'Ward 7_db')

interface Device {
  past?: readonly Past[]
  logs?: readonly object[]
  extensions?: readonly object[]
  /** The server no longer works with the installed version. */
  isOutdated?: boolean
}

/**
 * Plays the past before the controller exists, so the controller meets it as stored state and not
 * as events. Resolves once the first status and the locations are there; `errorsInSync` may still
 * be on its way.
 */
async function launcher({ past = [], logs = [], extensions = [], isOutdated = false }: Device = {}) {
  const schedulerService = { sync: vi.fn(), stopSync: vi.fn() }
  const navigation = { reloadPage: vi.fn(), openPage: vi.fn() }
  const { services } = createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, queueServices, {
    appService: asValue({ getAppDescriptor: () => ({ getExtensions: () => extensions }) }),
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
    appUpdateService: asValue({ isUpdateRequired: () => isOutdated }),
    offlineDbService: asValue({
      getAllLogs: async () => logs,
      getCurrentDbName: () => 'OPD_db',
      getNameOfCurrent: () => 'OPD_db',
    }),
    schedulerService: asValue(schedulerService),
    syncWatch: SyncWatch,
  })
  services.offlineService.setAppPlatform('chrome-app')
  // One after another, because order matters: of several runs the last one's outcome counts.
  for (const happen of past) await happen(services)
  const controller = new DashboardController(services)
  controller.start()
  // Waits for two loads in one expectation. While the text is empty, `&&` yields that empty text,
  // whose length is 0; once there is a status it yields the locations, of which the stub has two.
  await vi.waitFor(() => expect(controller.syncStatusMessage && controller.locations).toHaveLength(2))
  return { controller, services, schedulerService, navigation }
}

// A new factory means empty databases, so neither queued events nor a stored outcome pass from one
// test to the next.
beforeEach(() => {
  localStorage.clear()
  Object.assign(globalThis, { indexedDB: new IDBFactory(), IDBKeyRange })
})

describe('the status of synchronisation', () => {
  // Several rows fix the order of the checks in `syncStatus`. With a refused and a waiting event
  // the text is FAILED, as errors are counted before the queue is asked whether it is empty. A
  // full device says NO_ROOM despite a refusal, as that result is answered before the queue is
  // looked at.
  it.each([
    ['the last run has succeeded', [run('failed'), run('succeeded')], SYNCED, 'success'],
    ['none has run yet', [], PENDING, 'pending'],
    ['the last run has failed, with nothing left to send', [run('failed')], FAILED, 'fail'],
    ['the last run has failed, and left its error to be sent', [run('failed'), save], FAILED, 'fail'],
    ['the last run had no connection', [run('offline')], FAILED, 'fail'],
    ['the last run lacked a login at the server', [run('loggedOut')], PENDING, 'pending'],
    ['the device has no room left', [refusal, run('full')], NO_ROOM, 'fail'],
    ['work goes on without a connection', [run('offline'), save], PENDING, 'pending'],
    ['the page of the last run was closed', [run('succeeded'), unfinishedRun], PENDING, 'pending'],
    ['the last run was that of another location', [run('succeeded'), loginElsewhere], PENDING, 'pending'],
    ['something waits', [run('succeeded'), save], PENDING, 'pending'],
    [
      'something is still reserved by a page that is gone',
      [run('succeeded'), save, unfinishedPost],
      PENDING,
      'pending',
    ],
    ['something was refused', [run('succeeded'), save, refusal], FAILED, 'fail'],
  ])('when %s', async (_, past, text, style) => {
    const { controller } = await launcher({ past })
    expect([controller.syncStatusMessage, controller.getStatusStyleCode()]).toEqual([text, style])
  })

  it('says what helps when the server has asked for a login', async () => {
    const { controller } = await launcher({ past: [run('loggedOut')] })
    expect(controller.explanationKey).toBe('LOGIN_NEEDED_AT_SERVER_KEY')
  })

  // The required update is considered only after a run that 'failed', and before the queue, so the
  // saved event does not alter the text.
  it('asks for the update without which no other try can succeed', async () => {
    const { controller } = await launcher({ past: [run('failed'), save], isOutdated: true })
    expect([controller.syncStatusMessage, controller.explanationKey]).toEqual([
      'App requires an update',
      'SYNC_NEEDS_UPDATE_KEY',
    ])
  })

  it('follows a run from the press to its end, and reads its time', async () => {
    const { controller, services, schedulerService } = await launcher()
    expect(controller.lastSyncTime).toBeNull()
    controller.sync()
    // The press reads the status asynchronously, so the new style is not there at once.
    await vi.waitFor(() => expect(controller.getStatusStyleCode()).toBe('inProgress'))
    // One call with one argument: a single run, unlike the periodic job, which is started without
    // arguments.
    expect([controller.isBusy, schedulerService.sync.mock.calls]).toEqual([true, [[{ delay: 1000, repeat: 1 }]]])
    services.pageEvents.emit('schedulerStage', 'STAGE 1')
    // Stored before the run ends, because the time is read together with the status. Built from
    // local parts (month 11 is December), so the expected words are the same in every time zone.
    services.offlineService.setItem('lastSyncTime', { OPD_db: new Date(2026, 11, 22, 17, 40, 12).toISOString() })
    await run('failed')(services)
    await vi.waitFor(() => expect(controller.syncStatusMessage).toBe(FAILED))
    expect([controller.isBusy, controller.lastSyncTime]).toEqual([false, 'Tuesday, December 22nd 2026, 17:40:12'])
  })

  // The fault needs a last synchronisation later than now plus `CLOCK_TOLERANCE`. A year ahead,
  // 525,600 minutes, exceeds it; one minute stays within it; a day ago is not ahead at all.
  it.each([
    ['a year after what its clock shows', 365 * 24 * 60, 'CLOCK_BEHIND_KEY'],
    ['a minute after what its clock shows', 1, undefined],
    ['a day ago', -24 * 60, undefined],
  ])('doubts the clock of a device that has synchronised %s', async (_, minutes, fault) => {
    const { controller, services } = await launcher()
    const last = new Date(Date.now() + minutes * 60_000).toISOString()
    services.offlineService.setItem('lastSyncTime', { OPD_db: last })
    services.pageEvents.emit('schedulerStage', null)
    // The time and the fault are set in the same callback, so once the time is there the fault is
    // settled too. Without this wait the rows that expect undefined would pass before anything was
    // checked.
    await vi.waitFor(() => expect(controller.lastSyncTime).not.toBeNull())
    expect(controller.clockFault?.key).toBe(fault)
  })

  it('starts one new periodic job when a run asks for it', async () => {
    const { services, schedulerService } = await launcher()
    services.pageEvents.emit('schedulerStage', null, true)
    // `[[]]` is one call without arguments: the old job is stopped once and one periodic job is
    // started.
    expect([schedulerService.stopSync, schedulerService.sync].map(call => call.mock.calls)).toEqual([[[]], [[]]])
  })
})

it.each<[string, Device]>([
  ['something is in it', { logs: [{}] }],
  ['the server refuses a record', { past: [refusal] }],
  ['it refuses one of another login location', { past: [refusalElsewhere] }],
])('offers the error log while %s', async (_, device) => {
  const { controller } = await launcher(device)
  // `launcher` does not wait for the errors, which load apart from the status.
  await vi.waitFor(() => expect(controller.errorsInSync).toBe(true))
})

it('shows the buttons that the connection allows', async () => {
  const extensions = [
    { id: 'always' },
    { id: 'online', exclusiveOnlineModule: true },
    { id: 'offline', exclusiveOfflineModule: true },
  ]
  const { controller } = await launcher({ extensions })
  // A function, so that the filter asks for the connection again after each change below.
  const shown = () =>
    controller.appExtensions.filter(extension => controller.isVisibleExtension(extension)).map(({ id }) => id)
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
  // The login's own record must stay at 'opd': it settles whose records the device holds, while
  // the cookie says only where work is done.
  expect(services.offlineService.getItem('LoginInformation')).toEqual({ currentLocation: { uuid: 'opd' } })
  expect(navigation.reloadPage).toHaveBeenCalledTimes(1)
})

it('removes the app only when the person agrees', async () => {
  const { controller, services, navigation } = await launcher()
  // Declines first and agrees second, so one test covers both answers.
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  controller.clearStorage()
  expect([confirm.mock.calls, navigation.openPage.mock.calls]).toEqual([[['DELETE_CONFIRMATION']], []])
  controller.clearStorage()
  // The stored text is the time of the confirmation, which varies, so only its type is checked.
  expect([navigation.openPage.mock.calls, services.pageStorage.getItem('uninstallConfirmed')]).toEqual([
    [['#/uninstalled', { replace: true }]],
    expect.any(String),
  ])
})

it('gets its links back with the synchronisation that brings a mended file', async () => {
  const device = await (await aDevice()).setUp('nurse')
  const page = device.openPage<HomeServices>()
  const errors = () => page.messagingService.messages.error.map(({ value }) => value)
  const complaints = [expect.stringContaining('home/extension.json')]
  const sync = () => synchronise(page, () => page.offlinePull().then(() => 'succeeded'))
  const broken = { 'extension.json': '{' }
  // The server hands out the broken file until `mend` is called.
  const mend = device.server.faults.add({ request: '*/home/home.json', status: 200, body: broken })
  // It was broken from the first day, so the device has no better one.
  await device.store.insertConfig('home', broken, null)
  // The answer of `launcherInitialization` is the complaint the controller starts with. Without
  // one it would not look for a mended file when a run ends.
  const controller = new DashboardController(page, { initialize: await launcherInitialization(page) })
  const leave = controller.start()
  // Clears what the opening has said, so the complaint expected next can only come from the look
  // taken after the synchronisation.
  page.messagingService.clearAll()
  await sync()
  await vi.waitFor(() => expect([controller.appExtensions, errors()]).toEqual([[], complaints]), 10_000)
  mend()
  await sync()
  // Both must hold: the links are back, and the old complaint has been withdrawn without anyone
  // clearing the messages.
  await vi.waitFor(() => expect([controller.appExtensions.length > 0, errors()]).toEqual([true, []]), 10_000)
  leave()
})

it.each([-14 * 60, 14 * 60])(
  "says, until it is put right, that a device's clock is %d minutes ahead of the server's, and what both showed",
  async minutes => {
    const device = await (await aDevice()).setUp('nurse')
    const page = device.openPage<HomeServices>()
    const controller = new DashboardController(page)
    const leave = controller.start()
    const serverTime = Date.now()
    vi.spyOn(serverClock, 'now').mockImplementation(() => new Date(serverTime))
    // Only `Date` is faked: it moves the device's clock while real timers keep running. The
    // server's clock is held at `serverTime` by the spy above.
    vi.useFakeTimers({ toFake: ['Date'] })
    onTestFinished(() => void vi.useRealTimers())
    // Sets the device `ahead` minutes from the server, synchronises so that the clocks are
    // compared, and waits for the fault, or for its absence when no key is given.
    const expectFault = async (ahead: number, key?: string) => {
      vi.setSystemTime(serverTime + ahead * 60_000)
      await synchronise(page, () => page.offlinePull().then(() => 'succeeded'))
      await vi.waitFor(() => expect(controller.clockFault?.key).toBe(key))
    }
    await expectFault(minutes, 'CLOCKS_APART_KEY')
    // The device's clock is right again, but no synchronisation has confirmed it. A newly opened
    // launcher must still report the fault, from what was stored.
    vi.setSystemTime(serverTime)
    const openedAgain = new DashboardController(page)
    const leaveAgain = openedAgain.start()
    await vi.waitFor(() => expect(openedAgain.clockFault?.key).toBe('CLOCKS_APART_KEY'))
    leaveAgain()
    // With nothing stored the difference would be 0, which fails for both rows. Rounding absorbs
    // the moments that pass during the run: 14 hours ahead gives 840.
    const { own, server } = readClocksApart(page.offlineService) ?? { own: 0, server: 0 }
    expect(Math.round((own - server) / 60_000)).toBe(minutes)
    // A synchronisation with both clocks alike is what ends the fault.
    await expectFault(0)
    leave()
  },
)

it.each([
  ['what waits needs a login at the server', '', [save], 'SYNC_AFTER_LOGIN_KEY'],
  ['nothing waits', '', [], undefined],
  ['the server knows the user', 'nurse', [save], undefined],
])('after a login without the server says when %s', async (_, sessionOf, past, explanationKey) => {
  const session: Past = ({ offlineService }) => offlineService.setItem('serverSessionOf', sessionOf)
  // The successful run comes last, so its result brings no explanation of its own. What remains to
  // decide is the session and whether an event still waits, which it does, as `run` sends nothing.
  const { controller } = await launcher({ past: [session, ...past, run('succeeded')] })
  expect(controller.explanationKey).toBe(explanationKey)
})
