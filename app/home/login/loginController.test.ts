import { beforeEach, describe, expect, it, vi } from 'vitest'
import { aDevice, type TestDevice } from '../../../tests/device/testDevice'
import { logOut } from '../../common/auth/leaving/logOut'
import { periodicFromLastRun } from '../../common/offline/sync/job/syncConfiguration'
import { LoginController, RESENT } from './loginController'
import { loginInitialization } from './loginInitialization'
import { isOwnPage } from './ownPage'

const ward = { uuid: 'ward', display: 'Ward 7' }
const opd = { uuid: 'opd', display: 'OPD' }
const nurse = { username: 'nurse', password: 'Nurse123', currentLocation: ward }
const visitor = { username: 'visitor', password: 'Visitor123', currentLocation: ward }
const SCHEDULER = '../offline/index.html#/scheduler'
const PATH = { path: '/' }

let device: TestDevice
beforeEach(async () => {
  device = await aDevice()
})

function open(parameters = {}, locations = [ward, opd]) {
  const services = device.openPage()
  services.navigation.parameters = parameters
  const login = new LoginController(services, { initialData: { locations, locales: [] } })
  const logIn = (values: object) => {
    Object.assign(login.loginInfo, values)
    return login.login()
  }
  return { login, logIn, services, openPage: services.navigation.openPage }
}

describe('login', () => {
  it('preselects the last location, and asks nothing of the server without one', async () => {
    const { login } = open()
    expect(login.loginInfo.currentLocation).toBeNull()
    await login.login()
    expect([login.locationIsMissing, device.server.journal.requests]).toEqual([true, []])
    await device.logIn('nurse', 'Nurse123', opd)
    expect(open().login.loginInfo.currentLocation).toEqual(opd)
    await device.logIn('nurse', 'Nurse123', { uuid: 'closed', display: 'Closed' })
    expect(open().login.loginInfo.currentLocation).toBeNull()
  })

  it('proposes the location whose records the device has open, also after the work has moved to another place', async () => {
    await device.logIn('nurse', 'Nurse123', ward)
    const launcher = device.openPage()
    launcher.sessionService.setLoginLocation(opd)
    expect(launcher.sessionService.getLoginLocationUuid()).toBe('opd')
    expect(open().login.loginInfo.currentLocation).toEqual(ward)
  })

  it('opens with the locations that it showed last, and then follows the store', async () => {
    const services = await device.logIn('nurse', 'Nurse123', ward)
    services.offlineService.setItem('allowMultipleLoginLocation', true)
    await services.offlineConfigInitialization()
    const keep = (...results: object[]) => device.store.insertReferenceData('LoginLocations', { results }, null)
    await keep(ward, opd)
    await device.store.insertReferenceData('LocaleList', 'en, fr ,es', null)
    expect(await loginInitialization(services)).toMatchObject({ locations: [opd, ward], locales: ['en', 'fr', 'es'] })
    await keep(opd)
    const login = new LoginController(services, { initialData: await loginInitialization(services) })
    expect(login.loginInfo.currentLocation).toMatchObject(ward)
    const leave = login.start()
    await vi.waitFor(() => expect([login.locations, login.loginInfo.currentLocation]).toMatchObject([[opd], null]))
    leave()
  })

  it('ends the session of a logout without a network once that is back, in silence, and takes no later one for ended', async () => {
    const { faults, hospital } = device.server
    const leaveSession = async () => {
      const page = await device.logIn('nurse', 'Nurse123', ward)
      const findServer = device.loseServer()
      await logOut(page)
      return findServer
    }
    let findServer = await leaveSession()
    const { login, services: page } = open()
    const told = vi.fn()
    page.pageEvents.on('event:serverError', told)
    const leave = login.start()
    findServer()
    const mend = faults.add({ request: 'DELETE */session', status: 500 })
    await page.sessionService.endForgottenSession()
    mend()
    expect(told).not.toHaveBeenCalled()
    window.dispatchEvent(new Event('online'))
    await vi.waitFor(() => expect(hospital.sessions.size).toBe(0))
    leave()

    findServer = await leaveSession()
    findServer()
    faults.add({ request: 'DELETE */session', delay: 100, times: 1 })
    const { logIn, services } = open()
    const ending = services.sessionService.endForgottenSession()
    await logIn(nurse)
    await ending
    expect([hospital.sessions.size, services.sessionService.lacksServerSession]).toEqual([1, false])
  })

  it('is not taken for ended by what was about to end the session before it', async () => {
    const { faults, journal } = device.server
    const page = await device.logIn('nurse', 'Nurse123', ward)
    const findServer = device.loseServer()
    await logOut(page)
    findServer()
    faults.add({ request: 'DELETE */session', delay: 100 })
    const { logIn, services } = open()
    const { constants, http, sessionService } = services
    const asked = journal.requests.length
    const login = logIn(nurse)
    await vi.waitFor(() => expect(journal.requests.length).toBeGreaterThan(asked))
    const inBetween = [sessionService.endForgottenSession(), http.get(`${constants.RESTWS_V1}/location`)]
    await Promise.all([login, ...inBetween])
    expect(sessionService.lacksServerSession).toBe(false)
  })

  it('is not taken for ended by the late answer to what another window has ended before', async () => {
    const { faults, journal } = device.server
    const page = await device.logIn('nurse', 'Nurse123', ward)
    const findServer = device.loseServer()
    await logOut(page)
    findServer()
    faults.add({ request: 'DELETE */session', delay: 400, times: 1 })
    const asked = journal.requests.length
    const ending = device.openPage().sessionService.endForgottenSession()
    await vi.waitFor(() => expect(journal.requests.length).toBeGreaterThan(asked))
    const { logIn, services } = open()
    await logIn(nurse)
    await ending
    expect(services.sessionService.lacksServerSession).toBe(false)
  })

  it.each([
    ['fr', 'en', ['fr']],
    ['es_MX, fr', 'en', ['es', 'fr']],
    ['fr, en_GB, en', 'en', ['fr', 'en']],
    ['tlh', 'fr', []],
  ])(
    'with the languages "%s" allowed and "%s" in use speaks one that the hospital reads',
    async (allowed, inUse, offered) => {
      const services = await device.logIn('nurse', 'Nurse123', ward)
      services.offlineService.setItem('allowMultipleLoginLocation', true)
      await services.offlineConfigInitialization()
      await device.store.insertReferenceData('LoginLocations', { results: [ward] }, null)
      await device.store.insertReferenceData('LocaleList', allowed, null)
      await services.$zanvikTranslate.init({ app: 'home', shouldMerge: false })
      await services.$zanvikTranslate.use(inUse)
      const login = new LoginController(services, { initialData: await loginInitialization(services) })
      const leave = login.start()
      await vi.waitFor(() => expect(login.selectedLocale).toBe(offered.includes(inUse) ? inUse : (offered[0] ?? inUse)))
      expect(login.locales).toEqual(offered)
      leave()
    },
  )

  it('keeps the login without its password, and drops what the last user has left', async () => {
    const { logIn, openPage, services } = open()
    const { $zanvikCookieStore, offlineService } = services
    const left = ['zanvik.clinical.retrospectiveEncounterDate', 'app:clinical:grantProviderAccessData']
    for (const name of left) $zanvikCookieStore.put(name, 'other', PATH)
    await logIn(nurse)
    expect(offlineService.getItem('LoginInformation')).toEqual({
      ...nurse,
      password: offlineService.encrypt('Nurse123', 'SHA3'),
    })
    expect(left.map(name => $zanvikCookieStore.get(name))).toEqual([undefined, undefined])
    expect(openPage).toHaveBeenCalledExactlyOnceWith(SCHEDULER, { replace: true })
  })

  it.each([
    ['complete', { Zanvik: { ward: 'complete' } }, '#/dashboard'],
    ['broken off', { Zanvik: { ward: 'notComplete' } }, SCHEDULER],
    ['complete only elsewhere', { Zanvik: { opd: 'complete' }, other_db: { ward: 'complete' } }, SCHEDULER],
  ])('leaves out the setup page only where it has nothing to do: the first download is %s', async (_, status, next) => {
    const { logIn, openPage, services } = open()
    services.offlineService.setItem('eventLogCategories', ['patient'])
    services.offlineService.setItem('initialSyncStatus', status)
    await logIn(nurse)
    expect(openPage).toHaveBeenCalledExactlyOnceWith(next, { replace: true })
  })

  it.each([
    ['at the server makes a synchronisation that failed due again', 'failed', false, true],
    ['at the server leaves one that succeeded its interval', 'succeeded', false, false],
    ['without the server changes nothing', 'failed', true, false],
  ])('%s', async (_, result, isAlone, isDue) => {
    const { offlineService } = await device.logIn('nurse', 'Nurse123', ward)
    offlineService.setItem('initialSyncStatus', { Zanvik: { ward: 'complete' } })
    const now = device.time.toISOString()
    offlineService.setItem('syncOutcome', { startedAt: now, endedAt: now, result })
    offlineService.setItem('syncOutcomeDbName', offlineService.getItem('currentDbName'))
    if (isAlone) device.loseServer()
    const { logIn, services } = open()
    await logIn(nurse)
    expect(services.navigation.openPage).toHaveBeenCalled()
    const { firstAfter } = periodicFromLastRun(services)
    expect(firstAfter === 10_000).toBe(isDue)
  })

  it('takes no blank behind the user name for a part of it', async () => {
    const { logIn, openPage, services } = open()
    await logIn({ ...nurse, username: 'Nurse ' })
    expect(services.offlineService.getItem('LoginInformation')).toHaveProperty('username', 'Nurse')
    expect(openPage).toHaveBeenCalledOnce()
  })

  it('lets a second press go while the first is under way', async () => {
    const { logIn } = open()
    await Promise.all([logIn(nurse), logIn(nurse)])
    expect(device.server.journal.requests.filter(({ method }) => method === 'DELETE')).toHaveLength(1)
  })

  it('sends name, password and location again with the one-time password', async () => {
    const { login, logIn, openPage, services } = open()
    await logIn(visitor)
    expect([login.showOTP, openPage.mock.calls]).toEqual([true, []])
    await logIn({ otp: '123 456 ' })
    expect(services.session.currentUser).toMatchObject({ username: 'visitor', currentLocation: 'Ward 7' })
    expect(openPage).toHaveBeenCalledOnce()
  })

  const again = { showOTP: true, username: 'visitor' }
  const anew = { showOTP: false, username: '', otp: '' }
  it.each([
    ['LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY', () => device.loseServer(), 1, { ...again, otp: '1' }],
    ['LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY', () => {}, 1, { ...again, otp: '' }],
    ['LOGIN_LABEL_OTP_EXPIRED', () => device.server.hospital.expireOneTimePasswords(), 1, anew],
    ['LOGIN_LABEL_MAX_FAILED_ATTEMPTS', () => {}, 3, anew],
  ])('shows %s, and keeps what can be used again', async (reason, meanwhile, attempts, { showOTP, ...kept }) => {
    await device.logIn('nurse')
    const { login, logIn, services } = open()
    await logIn(visitor)
    meanwhile()
    for (let attempt = 0; attempt < attempts; attempt++)
      await logIn({ otp: reason.endsWith('EXPIRED') ? '123456' : '1' })
    expect(login).toMatchObject({
      errorMessageTranslateKey: reason,
      showOTP,
      loginInfo: { ...kept, currentLocation: ward },
    })
    expect(services.offlineService.getItem('LoginInformation')).toHaveProperty('username', 'nurse')
  })

  it('goes back from the one-time password, so that somebody else can log in', async () => {
    const { login, logIn, openPage } = open()
    await logIn(visitor)
    await logIn({ otp: '1' })
    login.cancelOTP()
    expect(login).toMatchObject({
      showOTP: false,
      errorMessageTranslateKey: null,
      loginInfo: { password: '', otp: '' },
    })
    await logIn(nurse)
    expect(openPage).toHaveBeenCalledOnce()
  })

  it('without the server says which locations the device has, and offers one of them', async () => {
    const { logIn: first, services } = open()
    await first(nurse)
    services.offlineService.setItem('eventLogCategories', ['patient'])
    device.loseServer()
    const { login, logIn, openPage } = open()
    await logIn({ ...nurse, currentLocation: opd })
    expect(login.sentences.at(-1)).toBe('LOGIN_LABEL_NO_LOCATION_ON_DEVICE')

    services.offlineService.setItem('initialSyncStatus', { Zanvik: { ward: 'complete' } })
    await logIn({ currentLocation: opd })
    expect([login.sentences.at(-1), login.usableLocations]).toMatchObject(['LOGIN_LABEL_LOCATIONS_ON_DEVICE', [ward]])
    expect([openPage.mock.calls, services.$zanvikCookieStore.get('zanvik.user')]).toEqual([[], undefined])
    expect(services.offlineService.getItem('LoginInformation')).toMatchObject({ currentLocation: ward })
    expect(open().login.loginInfo.currentLocation).toEqual(ward)
    await login.login()
    expect(openPage).toHaveBeenCalledExactlyOnceWith('#/dashboard', { replace: true })
  })

  it.each([
    ['with the server', false],
    ['without it', true],
  ])('%s opens the records of a location that has got another name since', async (_, isOffline) => {
    const { offlineService } = await device.logIn('nurse', 'Nurse123', ward)
    offlineService.setItem('allowMultipleLoginLocation', true)
    await device.openPage().offlineConfigInitialization()
    offlineService.setItem('eventLogCategories', ['patient'])
    offlineService.setItem('initialSyncStatus', { 'Ward 7_db': { ward: 'complete' }, OPD_db: { opd: 'complete' } })
    for (const place of [ward, opd]) {
      await device.logIn('nurse', 'Nurse123', place)
      await device.openPage().offlineDbInitialization()
    }
    if (isOffline) device.loseServer()
    for (const display of ['Maternity', 'Women']) {
      const { logIn, login, openPage, services } = open()
      await logIn({ ...nurse, currentLocation: { uuid: 'ward', display } })
      expect([login.sentences, openPage.mock.calls]).toEqual([[], [['#/dashboard', { replace: true }]]])
      expect(services.offlineService.getItem('currentDbName')).toBe('Ward 7_db')
    }
  })

  it('without the server goes on at a location that has left the list of the hospital', async () => {
    const { offlineService } = await device.logIn('nurse', 'Nurse123', ward)
    offlineService.setItem('allowMultipleLoginLocation', true)
    await device.openPage().offlineConfigInitialization()
    offlineService.setItem('eventLogCategories', ['patient'])
    offlineService.setItem('initialSyncStatus', { 'Ward 7_db': { ward: 'complete' } })
    device.loseServer()
    const { logIn, login, openPage, services } = open({}, [opd])
    await logIn({ ...nurse, currentLocation: opd })
    expect([login.sentences.at(-1), login.locations]).toEqual(['LOGIN_LABEL_LOCATIONS_ON_DEVICE', [opd, ward]])
    await login.login()
    expect(openPage).toHaveBeenCalledExactlyOnceWith('#/dashboard', { replace: true })
    expect(services.offlineService.getItem('currentDbName')).toBe('Ward 7_db')
  })

  it('calls a password wrong only when the server has said so', async () => {
    const { login, logIn } = open()
    await logIn(nurse)
    const told = async (password: string) => {
      await logIn({ username: 'doctor', password })
      return login.sentences
    }
    expect(await told('wrong')).toEqual(['LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'])
    const repair = device.server.faults.add({ request: 'GET */session', status: 502 })
    expect(await told('Doctor123')).toEqual(['LOGIN_LABEL_WITHOUT_SERVER'])
    repair()
    device.loseServer()
    expect(await told('Doctor123')).toEqual(['LOGIN_LABEL_WITHOUT_SERVER'])
  })

  it('tells whether a new one-time password was sent', async () => {
    const { login, logIn } = open()
    await logIn(visitor)
    await login.resendOTP()
    expect([login.errorMessageTranslateKey, login.showOTP]).toEqual([RESENT, true])
    device.server.faults.add({ request: 'GET */session', status: 429 })
    await login.resendOTP()
    expect([login.errorMessageTranslateKey, login.showOTP]).toEqual(['LOGIN_LABEL_MAX_RESEND_ATTEMPTS', false])
  })

  it.each([
    ['../clinical/index.html#/search', '../clinical/index.html#/search'],
    ['https://elsewhere.test/', SCHEDULER],
  ])('sent here from %s, goes on to %s', async (from, next) => {
    const { logIn, openPage } = open({ from })
    await logIn(nurse)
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
