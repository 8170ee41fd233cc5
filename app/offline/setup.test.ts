/*
 * Walks a device through the setup states that come before the first download, and in the last
 * test on into it. The tests prepare a device, open a controller on it with setupPage and check
 * where it leads, what it asked the server for or which messages it left. What one step stores on
 * the device is what the next one finds, so some tests open a second page on the same device to
 * see that nothing is asked for twice.
 */
import { describe, expect, it, vi } from 'vitest'
import { createServer } from '../../sandbox/server'
import type { NearServer } from '../../sandbox/server/adapter'
import { aDevice } from '../../tests/device/testDevice'
import { noRoomLeft } from '../common/offline/store/core/storeFailure'
import { storeOf } from '../common/offline/store/storeOf'
import { ErrorController } from './error/errorController'
import { InitSyncController } from './initSync/initSyncController'
import { DeviceController } from './start/deviceController'
import { InitSchedulerController } from './start/initSchedulerController'
import { SchedulerController } from './start/schedulerController'
import { aNewDevice, LOGIN, setupPage } from './testSetup'

const RULE_MISSING = 'dbNameCondition.json is not present in config'
const MODULES = ['home.json', 'registration.json', 'clinical.json']

describe('device', () => {
  // Null and the plain text both count as a first start. An object, even an empty one, means a
  // later start: the setting is not asked for and stays null.
  it.each([
    ['a first start', null, true],
    ['the text of an earlier version', 'complete', true],
    ['a later start', {}, null],
  ])('asks for the login-location setting on %s', async (_, initialSyncStatus, setting) => {
    const device = await aNewDevice()
    device.openPage().offlineService.setItem('initialSyncStatus', initialSyncStatus)
    const { services, leadsTo } = setupPage(device, DeviceController, { deviceType: 'chrome-app' })
    await leadsTo('initScheduler')
    const { offlineService } = services
    expect([offlineService.getItem('allowMultipleLoginLocation'), offlineService.isChromeApp()]).toEqual([
      setting,
      true,
    ])
  })

  it.each(['toaster', 'android'])('of the browser app does nothing for an address that says "%s"', async deviceType => {
    const { services } = setupPage(await aNewDevice(), DeviceController, { deviceType })
    expect([services.navigation.moves, services.offlineService.isAndroidApp()]).toEqual([[], false])
  })

  it('takes no notice of a network for the setting', async () => {
    const device = await aNewDevice()
    // A network's own login page can answer with status 200, so the status proves nothing. The
    // setting has to stay null, because hasServerAnswered takes anything else as an answer and a
    // retry would then skip the device step.
    device.server.faults.add({ request: '*/globalproperty', status: 200, body: { message: 'Please log in' } })
    const { services, leadsTo } = setupPage(device, DeviceController, { deviceType: 'chrome-app' })
    await leadsTo('error')
    expect(services.offlineService.getItem('allowMultipleLoginLocation')).toBeNull()
  })

  it('asks again after a failure', async () => {
    const device = await aNewDevice()
    device.loseServer()
    const { services, text, leadsTo } = setupPage(device, DeviceController, { deviceType: 'chrome-app' })
    await leadsTo('error')
    expect(text()).toEqual([services.constants.offlineErrorMessages.networkError])
    // The setting is still null and the platform already known, so retry goes back to the device
    // step instead of initScheduler, having cleared the messages first.
    await new ErrorController(services).retry()
    expect([services.navigation.moves.at(-1), text()]).toEqual(['device', []])
  })
})

describe('initScheduler', () => {
  async function aDeviceWith(severalLocations: boolean) {
    const device = await aDevice()
    device.openPage().offlineService.setItem('allowMultipleLoginLocation', severalLocations)
    return device
  }

  it.each([
    ['several login locations', true, [...MODULES, 'dbNameCondition.json']],
    ['one login location', false, []],
  ])('brings what the login needs to a new device with %s, and later asks for nothing', async (_, several, files) => {
    const device = await aDeviceWith(several)
    const first = setupPage(device, InitSchedulerController)
    await first.leadsTo(LOGIN)
    // Only configuration files are compared. With one location none is fetched at this step, while
    // several locations also call for the rule that names a database.
    expect(first.asked().filter(name => name?.endsWith('.json'))).toEqual(files)
    expect(await device.store.getReferenceData('LoginLocations')).toHaveProperty('data.results.0.uuid')

    const later = setupPage(device, InitSchedulerController)
    await later.leadsTo(LOGIN)
    expect(later.asked()).toEqual([])
  })

  it('stops at the first failure, and keeps for the login why there are no locations', async () => {
    const device = await aDeviceWith(true)
    device.loseServer()
    const { services, asked, leadsTo } = setupPage(device, InitSchedulerController)
    await leadsTo('error')
    const { constants, offlineService } = services
    // home.json is the first of the files, so the list shows that no other was tried after it
    // failed.
    expect(asked()).toEqual(['home.json'])
    expect(offlineService.getItem('networkError')).toBe(constants.offlineErrorMessages.networkError)
  })

  it('gives up the last login when its database cannot be named', async () => {
    const device = await aDeviceWith(true)
    await device.logIn('nurse')
    const { services, text, leadsTo } = setupPage(device, InitSchedulerController)
    await leadsTo('error')
    // No configuration was brought before this login, so the rule is missing when the database has
    // to be named.
    expect([services.offlineService.getItem('LoginInformation'), text()]).toEqual([null, [RULE_MISSING]])
  })

  it('names a broken rule for the databases, and takes the mended one as soon as the server has it', async () => {
    const device = await aDeviceWith(true)
    await device.logIn('nurse')
    const body = { 'dbNameCondition.js': 'not a script (' }
    const mend = device.server.faults.add({ request: '*/dbNameCondition.json', status: 200, body })
    // Stores the broken rule on the device first, so that the page meets it when it names the
    // database of the last login.
    await device.openPage().offlineConfigInitialization()
    const { text, leadsTo } = setupPage(device, InitSchedulerController)
    await leadsTo('error')
    expect(text()).toEqual([expect.stringMatching(/^Incorrect Configuration.*dbNameCondition.js$/)])
    mend()
    await setupPage(device, InitSchedulerController).leadsTo(LOGIN)
  })

  // failureText passes an exception on with its stack, so the text must run on into the first 'at'
  // line; want of room is told by its key alone.
  it.each([
    ['an exception, which no error log would keep', new RangeError('Out of range'), /^RangeError: Out of range\s+at /],
    ['in words that the device has no room left', noRoomLeft(), /^SETUP_NO_ROOM_KEY$/],
  ])('shows %s', async (_, failure, told) => {
    const device = await aDevice()
    vi.spyOn(device.openPage().storeWorker, 'call').mockRejectedValue(failure)
    const { text, leadsTo } = setupPage(device, InitSchedulerController)
    await leadsTo('error')
    expect(text()).toEqual([expect.stringMatching(told)])
  })
})

describe('scheduler', () => {
  it('downloads reference data, then markers, then the configuration, and later goes straight on', async () => {
    const device = await aDevice()
    await device.logIn('nurse')
    const first = setupPage(device, SchedulerController)
    await first.leadsTo('initSync')
    // Requests that mark the stages. Others are filtered out and the comparison keeps the order,
    // so a stage that moved or ran twice would fail.
    const landmarks = ['personattributetype', 'category', ...MODULES]
    expect(first.asked().filter(name => landmarks.includes(String(name)))).toEqual(landmarks)

    const later = setupPage(device, SchedulerController)
    await later.leadsTo('initSync')
    expect(later.asked()).toEqual([])
  })

  it.each([
    { status: 404, told: expect.stringContaining('OpenMRS is down') },
    { status: 403, told: 'Privileges required: Get Person Attribute Types' },
  ])(
    'ends where a step fails, and blames the server for no right that the user lacks: $status',
    async ({ status, told }) => {
      const device = await aDevice()
      await device.logIn('nurse')
      // Both cases send the same body. Only for 403 is the server's message shown; 404 gives the
      // general text about the server.
      const body = { error: { message: 'Privileges required: Get Person Attribute Types' } }
      device.server.faults.add({ request: '*personattributetype', status, body })
      const { asked, leadsTo, text } = setupPage(device, SchedulerController)
      await leadsTo('error')
      expect([asked().at(-1), text()]).toEqual(['personattributetype', [told]])
    },
  )

  it.each([
    ['while it is prepared', true],
    ['once it is prepared', false],
  ])('keeps the areas of a login location out of the database of another one, left %s', async (_, isEarly) => {
    const server = createServer({ patients: 3 })
    let inAnotherWindow: (() => Promise<unknown>) | undefined
    const network: NearServer['app'] = {
      async fetch(request, connection) {
        const answer = await server.app.fetch(request, connection)
        const login = inAnotherWindow
        if (!isEarly || !login || !request.url.includes('/personattributetype')) return answer
        // Cleared before the call, because the requests of that login pass through this same
        // function and must not start it again.
        inAnotherWindow = undefined
        // The login changes between the server's answer and its arrival at the page, so the
        // scheduler goes on under another location than it began with.
        await login()
        return answer
      },
    }
    const device = await aDevice({ server, network })
    const page = device.openPage()
    page.offlineService.setItem('allowMultipleLoginLocation', true)
    // Several locations and the stored rule give each location a database of its own, here OPD_db
    // and Village Clinic_db.
    await page.offlineConfigInitialization()
    await device.logIn('nurse')
    inAnotherWindow = () => device.logIn('nurse', undefined, 'Village Clinic')

    const { leadsTo, services } = setupPage(device, SchedulerController)
    await leadsTo('initSync')
    if (!isEarly) await inAnotherWindow()
    // InitSyncController compares preparedFor with the login location, so the parameters are
    // passed on just as the scheduler gave them.
    const [, parameters] = vi.mocked(services.navigation.go).mock.calls[0] ?? []
    const { controller } = setupPage(device, InitSyncController, parameters)
    await vi.waitFor(() => expect(controller.outcome).toBe('complete'), { timeout: 10_000 })

    const filters = async (database: string) => {
      const store = storeOf(device.openPage())
      store.init(await store.initSchema(database))
      return (await store.getMarker('patient'))?.filters
    }
    expect(await filters('Village Clinic_db')).toEqual(['08012'])
    // Left early, OPD has no patient marker at all; left late, it keeps its own four areas, and
    // the download for the clinic must not narrow them to 08012.
    expect(await filters('OPD_db')).toEqual(isEarly ? undefined : ['08011', '08012', '08013', '08014'])
  })
})
