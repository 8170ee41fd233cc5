import { describe, expect, it } from 'vitest'
import { HttpFailure, NO_ANSWER } from '../common/page/http/http'
import { ErrorController } from './error/errorController'
import { DeviceController } from './start/deviceController'
import { InitSchedulerController } from './start/initSchedulerController'
import { SchedulerController } from './start/schedulerController'
import { LOGIN, setupPage } from './testSetup'

const offline = new HttpFailure(NO_ANSWER, undefined, '/any')
const RULE_MISSING = 'dbNameCondition.json is not present in config'

describe('device', () => {
  it.each([
    ['a first start', null, true],
    ['the text of an earlier version', 'complete', true],
    ['a later start', {}, false],
  ])('asks for the login-location setting on %s', async (_, initialSyncStatus, asks) => {
    const { services, calls, ends } = await setupPage({
      entries: { initialSyncStatus },
      parameters: { deviceType: 'chrome-app' },
    })
    new DeviceController(services).start()
    await ends('state initScheduler')
    expect([calls.length > 1, services.offlineService.isChromeApp()]).toEqual([asks, true])
  })

  it('does nothing for an unknown kind of device', async () => {
    const { services, calls } = await setupPage({ parameters: { deviceType: 'toaster' } })
    new DeviceController(services).start()
    expect(calls).toEqual([])
  })

  it('asks again after a failure', async () => {
    const { services, calls, text, ends } = await setupPage({
      failures: { ask: offline },
      parameters: { deviceType: 'android' },
    })
    new DeviceController(services).start()
    await ends('state error')
    expect(text()).toEqual([services.constants.offlineErrorMessages.networkError])
    await new ErrorController(services).retry()
    expect([calls.at(-1), text()]).toEqual(['state device', []])
  })
})

describe('initScheduler', () => {
  it.each([
    [
      'opens only the databases on a prepared device',
      { entries: { allowMultipleLoginLocation: false }, rows: ['LoginLocations'] },
      ['databases', LOGIN],
    ],
    ['leaves a known naming rule alone', { rows: ['LoginLocations', 'dbNameCondition'] }, ['databases', LOGIN]],
    ['brings everything to a new one', {}, ['databases', 'configuration', 'reference data false', LOGIN]],
    [
      'stops at the first failure',
      { failures: { configuration: offline } },
      ['databases', 'configuration', 'state error'],
    ],
  ])('%s', async (_, setup, expected) => {
    const { services, calls, ends } = await setupPage(setup)
    new InitSchedulerController(services).start()
    await ends(expected.at(-1) ?? '')
    expect(calls).toEqual(expected)
  })

  it('gives up the last login when its database cannot be named', async () => {
    const { services, text, ends } = await setupPage({
      entries: { LoginInformation: {} },
      failures: { databases: RULE_MISSING },
    })
    new InitSchedulerController(services).start()
    await ends('state error')
    expect([services.offlineService.getItem('LoginInformation'), text()]).toEqual([null, [RULE_MISSING]])
  })

  it('shows an exception, which no error log would keep', async () => {
    const { services, text, ends } = await setupPage({ failures: { databases: new RangeError('The disk is full') } })
    new InitSchedulerController(services).start()
    await ends('state error')
    expect(text()).toEqual([expect.stringMatching(/^RangeError: The disk is full\s+at /)])
  })

  it('keeps for the login why there are no locations', async () => {
    const { services, ends } = await setupPage({ failures: { 'reference data': { data: 'The server is down' } } })
    new InitSchedulerController(services).start()
    await ends('state error')
    expect(services.offlineService.getItem('networkError')).toBe('The server is down')
  })
})

describe('scheduler', () => {
  const all = ['databases', 'reference data true', 'markers', 'configuration', 'state initSync']
  it.each([
    ['downloads in order', { rows: ['home'] }, all],
    [
      'goes straight on when all is there',
      { entries: { eventLogCategories: [] }, rows: ['home'] },
      ['databases', 'state initSync'],
    ],
    [
      'ends where a step fails',
      { failures: { 'reference data': new HttpFailure(404, '', '/any') } },
      ['databases', 'reference data true', 'state error'],
    ],
  ])('%s', async (_, setup, expected) => {
    const { services, calls, ends } = await setupPage(setup)
    new SchedulerController(services).start()
    await ends(expected.at(-1) ?? '')
    expect(calls).toEqual(expected)
  })
})
