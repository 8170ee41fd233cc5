import { asValue } from 'awilix'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { runtimeServices } from '../../common/appFramework/runtimeServices'
import { SessionFailure } from '../../common/auth/sessionFailure'
import { createPage } from '../../common/page/createPage'
import { HttpFailure } from '../../common/page/http/http'
import { pageServices } from '../../common/page/services'
import { uiHelperServices } from '../../common/uiHelper/uiHelperServices'
import type { HomeServices } from '../homeServices'
import { LoginController, RESENT } from './loginController'
import { loginInitialization } from './loginInitialization'
import { isOwnPage } from './ownPage'

const locations = [
  { uuid: 'ward', display: 'Ward 7' },
  { uuid: 'opd', display: 'OPD', isSynced: true },
]
const SCHEDULER = '../offline/index.html#/scheduler'
const PATH = { path: '/' }

/** A login screen over a session service that answers as told. */
function open({ parameters = {}, lastLocation }: { parameters?: object; lastLocation?: string } = {}) {
  const sessionService = {
    loginUser: vi.fn(async (..._: unknown[]): Promise<object> => ({ authenticated: true })),
    loadCredentials: vi.fn(),
    getLoginLocationUuid: () => lastLocation,
    resendOTP: vi.fn(async () => undefined),
  }
  const openPage = vi.fn()
  const stored = [...locations]
  const { services } = createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, {
    localeService: asValue({ allowedLocalesList: async () => ({ data: 'en, fr ,es' }) }),
    locationService: asValue({ getAllByTag: async () => ({ data: { results: stored } }) }),
    offlineDbInitialization: asValue(async () => 'Ward_db'),
    navigation: asValue({ parameters, openPage }),
    sessionService: asValue(sessionService),
    userService: asValue({ savePreferences: async () => undefined }),
  })
  const login = new LoginController(services, { initialData: { locations, locales: [] } })
  const type = (values: object) => Object.assign(login.loginInfo, values)
  return { login, type, sessionService, openPage, services, stored }
}

beforeEach(() => localStorage.clear())

describe('login', () => {
  it('preselects the last location, and asks nothing of the server without one', async () => {
    const first = open()
    expect(first.login.loginInfo.currentLocation).toBeNull()
    await first.login.login()
    expect([first.login.locationIsMissing, first.sessionService.loginUser.mock.calls]).toEqual([true, []])
    expect(['opd', 'closed'].map(lastLocation => open({ lastLocation }).login.loginInfo.currentLocation)).toEqual([
      locations[1],
      null,
    ])
  })

  it('opens with the locations that it showed last, and then follows the store', async () => {
    const { services, stored } = open({ lastLocation: 'ward' })
    expect(await loginInitialization(services)).toEqual({
      locations: [locations[1], locations[0]],
      locales: ['en', 'fr', 'es'],
    })
    stored.shift()
    const login = new LoginController(services, { initialData: await loginInitialization(services) })
    expect(login.loginInfo.currentLocation).toEqual(locations[0])
    login.start()
    await vi.waitFor(() => expect([login.locations, login.loginInfo.currentLocation]).toEqual([[locations[1]], null]))
  })

  it('keeps the login without its password, and drops what the last user has left', async () => {
    const { login, type, openPage, services } = open()
    const { $zanvikCookieStore, offlineService } = services
    const left = ['zanvik.clinical.retrospectiveEncounterDate', 'app:clinical:grantProviderAccessData']
    for (const name of left) $zanvikCookieStore.put(name, 'other', PATH)
    type({ username: 'Nurse', password: 'Nurse123', currentLocation: locations[0] })
    await login.login()
    expect(offlineService.getItem('LoginInformation')).toEqual({
      username: 'Nurse',
      password: offlineService.encrypt('Nurse123', 'SHA3'),
      currentLocation: locations[0],
    })
    expect(left.map(name => $zanvikCookieStore.get(name))).toEqual([undefined, undefined])
    expect(openPage).toHaveBeenCalledExactlyOnceWith(SCHEDULER, { replace: true })
  })

  it.each([
    ['complete', { Ward_db: { ward: 'complete' } }, '#/dashboard'],
    ['broken off', { Ward_db: { ward: 'notComplete' } }, SCHEDULER],
    ['complete only elsewhere', { Ward_db: { opd: 'complete' }, other_db: { ward: 'complete' } }, SCHEDULER],
  ])('leaves out the setup page only where it has nothing to do: the first download is %s', async (_, status, next) => {
    const { login, type, openPage, services } = open()
    services.offlineService.setItem('eventLogCategories', ['patient'])
    services.offlineService.setItem('initialSyncStatus', status)
    type({ currentLocation: locations[0] })
    await login.login()
    expect(openPage).toHaveBeenCalledExactlyOnceWith(next, { replace: true })
  })

  it('lets a second press go while the first is under way', async () => {
    const { login, type, sessionService } = open()
    type({ username: 'nurse', password: 'Nurse123', currentLocation: locations[0] })
    await Promise.all([login.login(), login.login()])
    expect(sessionService.loginUser).toHaveBeenCalledOnce()
  })

  it('sends name, password and location again with the one-time password', async () => {
    const { login, type, sessionService, openPage } = open()
    sessionService.loginUser.mockResolvedValueOnce({ firstFactAuthorization: true })
    type({ username: 'visitor', password: 'Visitor123', currentLocation: locations[0] })
    await login.login()
    expect([login.showOTP, openPage.mock.calls]).toEqual([true, []])
    type({ otp: '123456' })
    await login.login()
    const sent = ['visitor', 'Visitor123', locations[0]]
    expect(sessionService.loginUser.mock.calls).toEqual([
      [...sent, undefined],
      [...sent, '123456'],
    ])
  })

  it.each([
    ['LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY', { showOTP: true, username: 'visitor', otp: '1' }],
    ['LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY', { showOTP: true, username: 'visitor', otp: '' }],
    ['LOGIN_LABEL_OTP_EXPIRED', { showOTP: false, username: '', otp: '' }],
    ['LOGIN_LABEL_MAX_FAILED_ATTEMPTS', { showOTP: false, username: '', otp: '' }],
  ])('shows %s, and keeps what can be used again', async (reason, { showOTP, ...kept }) => {
    const { login, type, sessionService, services } = open()
    sessionService.loginUser.mockRejectedValueOnce(new SessionFailure(reason))
    type({ username: 'visitor', password: 'Visitor123', otp: '1', currentLocation: locations[0] })
    login.showOTP = true
    await login.login()
    expect(login).toMatchObject({
      errorMessageTranslateKey: reason,
      showOTP,
      loginInfo: { ...kept, currentLocation: locations[0] },
    })
    expect(services.offlineService.getItem('LoginInformation')).toBeNull()
  })

  it('tells whether a new one-time password was sent', async () => {
    const { login, sessionService } = open()
    login.showOTP = true
    await login.resendOTP()
    expect([login.errorMessageTranslateKey, login.showOTP]).toEqual([RESENT, true])
    sessionService.resendOTP.mockRejectedValueOnce(new HttpFailure(429, '', '/session'))
    await login.resendOTP()
    expect([login.errorMessageTranslateKey, login.showOTP]).toEqual(['LOGIN_LABEL_MAX_RESEND_ATTEMPTS', false])
  })

  it.each([
    ['../clinical/index.html#/search', '../clinical/index.html#/search'],
    ['https://elsewhere.test/', SCHEDULER],
  ])('sent here from %s, goes on to %s', async (from, next) => {
    const { login, type, openPage } = open({ parameters: { from } })
    type({ currentLocation: locations[0] })
    await login.login()
    expect(openPage).toHaveBeenCalledWith(next, { replace: true })
  })
})

it('knows the pages of the app, wherever it is installed', () => {
  const own = (address: string) =>
    ['https://clinic.test/app/home/index.html', 'file:///android_asset/www/home/index.html#/login'].map(here =>
      isOwnPage(address, here),
    )
  expect(own('../clinical/index.html#/patient')).toEqual([true, true])
  expect(own('https://clinic.test/app/clinical/')).toEqual([true, false])
  for (const address of [
    '',
    '../document_images/1.html',
    '../../other/',
    '//elsewhere.test/app/',
    'javascript:alert(1)',
    'https://clinic.test.evil/app/',
    'data:text/html,x',
    'http://',
  ]) {
    expect([address, own(address)]).toEqual([address, [false, false]])
  }
})
