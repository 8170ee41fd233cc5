/*
 * Drives logins, logouts, preferences and synchronisation through pages of a test device that
 * talks to a sandbox server. Opening another page on the same device stands for moving on in the
 * browser: what the first page held in memory is gone, and the next one works from cookies and
 * localStorage. Faults added to the server spoil chosen requests until they are taken back or used
 * up, and its journal and hospital data show what was asked and what arrived. Device and server
 * are renewed before each test, so the helpers below work only inside one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createServer } from '../../../sandbox/server'
import { otherHabits as other, standardHabits as standard } from '../../../sandbox/server/hospital/habits'
import { aDevice, type DevicePage, type TestDevice } from '../../../tests/device/testDevice'
import { anEncounter } from '../records/testRecords'
import { buildConstants } from '../util/constants/constants'
import { answerLoginRequests } from './leaving/loginRequests'
import { logOut } from './leaving/logOut'

const { offlineErrorMessages } = buildConstants({ getItem: () => null })

const WARD = { uuid: 'ward-7', display: 'Ward 7' }

let device: TestDevice
/**
 * The test that runs on both kinds of server replaces `device` but not this variable, so it has to
 * go through `device.server`.
 */
let server: TestDevice['server']
beforeEach(async () => {
  device = await aDevice()
  server = device.server
})
const openPage = () => device.openPage()
/**
 * Goes further than `loginUser`, which sets no current user: callers read the page's user from
 * what this gives back.
 */
const logIn = (username: string, password: string) => device.logIn(username, password, WARD)
// Puts real time back even when the test that fakes it fails halfway, so that no later test runs
// on a clock that stands still.
afterEach(() => void vi.useRealTimers())

/** How often a page is asked for a login. */
function loginsAsked({ pageEvents }: DevicePage) {
  // Counts from this call on, so it has to be set up before the step that may raise the event.
  const asked = vi.fn()
  pageEvents.on('event:auth-loginRequired', asked)
  return asked
}

/**
 * Cuts every request, and gives back a function that ends the outage. Tests that don't keep that
 * function stay without a server to their end.
 */
const loseServer = () => server.faults.add({ request: '*', cut: true })
/**
 * Hands out the server's own account, not a copy: tests change names, passwords and rights by
 * assigning to it.
 */
const accountOf = (name: string) => server.hospital.accounts.find(({ username }) => username === name)
/**
 * Turns an attempt into one value to compare: 'accepted', the `reason` of a `SessionFailure`, or
 * the failure itself when it has none, so that an unexpected error isn't mistaken for a refusal.
 */
const reasonOf = (attempt: Promise<unknown>) =>
  attempt.then(() => 'accepted').catch(failure => failure.reason ?? failure)

describe('login at the server', () => {
  it('carries the user and the location to the next page', async () => {
    await logIn('nurse', 'Nurse123')
    const { session, sessionService } = openPage()
    // A new page has no user before this call. The location's name comes from the cookie that
    // `setLoginLocation` wrote, where the place's `display` is kept as `name`.
    await sessionService.loadCredentials()
    await sessionService.loadProviders()
    expect(session.currentUser).toMatchObject({ username: 'nurse', currentLocation: 'Ward 7' })
    expect(session.currentProvider?.uuid).toBe(accountOf('nurse')?.providerUuid)
    expect(sessionService.getLoginLocationUuid()).toBe('ward-7')
  })

  it.each(['standard', 'other'] as const)('also succeeds when the last session has expired: %s server', async kind => {
    device = await aDevice({ server: createServer({ patients: 3, habits: { standard, other }[kind] }) })
    await device.logIn('nurse', 'Nurse123', WARD)
    // The device keeps its cookies and records, so the next page starts with a login that the
    // server has forgotten.
    device.server.hospital.sessions.clear()
    const { http, constants, sessionService } = device.openPage()
    expect((await http.get(`${constants.RESTWS_V1}/location`)).status).toBe(200)
    device.server.hospital.visitors.clear()
    expect(await sessionService.loginUser('nurse', 'Nurse123', WARD)).toMatchObject({ authenticated: true })
  })

  it('takes names and passwords in any script', async () => {
    // The password mixes Latin letters with Devanagari, which lies outside Latin-1, so an encoding
    // that copes with é and ü alone is not enough.
    Object.assign(accountOf('nurse') ?? {}, { username: 'hélène.ñ', password: 'Grüße123नेपाल' })
    const { session } = await logIn('hélène.ñ', 'Grüße123नेपाल')
    expect(session.currentUser?.username).toBe('hélène.ñ')
  })

  it('of an account without a user name works under the name that was typed, and shuts nobody out', async () => {
    Object.assign(accountOf('doctor') ?? {}, { username: '' })
    await logIn('1-2', 'Doctor123')
    const next = openPage()
    expect((await next.sessionService.loadCredentials()).username).toBe('1-2')
    // Without the server the user is looked up by what the device has kept, where the typed name
    // has to stand in for the empty user name.
    const findServer = loseServer()
    expect((await logIn('1-2', 'Doctor123')).session.currentUser?.username).toBe('1-2')
    findServer()
    // As an earlier version has left them.
    for (const key of ['previousUser', 'previousUserInfo', 'userData'])
      localStorage.setItem(key, (localStorage.getItem(key) ?? '').replaceAll('"username":"1-2"', '"username":null'))
    const loseAgain = loseServer()
    expect((await logIn('1-2', 'Doctor123')).session.currentUser?.username).toBe('1-2')
    loseAgain()
    expect((await logIn('nurse', 'Nurse123')).session.currentUser?.username).toBe('nurse')
  })

  it('is stopped by no broken record of an earlier one', async () => {
    for (const key of ['previousUser', 'previousUserInfo', 'userData', 'providerData', 'newLogin', 'userProperties'])
      for (const text of ['{"results":null}', '{"username":"nurse","loginName":"nurse"}', '[', '7']) {
        localStorage.setItem(key, text)
        // Six keys with four texts make 24 logins in one test, so the second argument of `expect`
        // names the pair that failed. The texts cover objects of a wrong shape, JSON that doesn't
        // parse ('[') and a bare number.
        expect((await logIn('nurse', 'Nurse123')).session.currentUser?.username, `${key} ${text}`).toBe('nurse')
      }
  })

  it('takes neither session nor rights from a cache', async () => {
    await logIn('nurse', 'Nurse123')
    const asked = server.journal.requests.filter(({ method }) => method === 'GET')
    // The list also pins the number of GET requests in a login: one each for the session, the user
    // and the provider.
    expect(asked.map(({ headers }) => headers['cache-control'])).toEqual(['no-cache', 'no-cache', 'no-cache'])
  })

  it('leaves no secret on the device', async () => {
    const { sessionService } = await logIn('nurse', 'Nurse123')
    await sessionService.changePassword('', 'Nurse123', 'Better456')
    const kept = JSON.stringify({ ...localStorage }) + document.cookie
    // Proves that the dump holds the login's records. Over an empty one the checks for secrets
    // below would pass without saying anything.
    expect(kept).toContain('authenticated')
    // The secrets are the two passwords and the id of each session at the server, so three answers
    // also mean that exactly one session is open.
    expect(['Nurse123', 'Better456', ...server.hospital.sessions.keys()].map(secret => kept.includes(secret))).toEqual([
      false,
      false,
      false,
    ])
  })

  it('asks for a one-time password, tells a wrong one from an expired one, and sends a new one', async () => {
    const { sessionService, $zanvikCookieStore } = openPage()
    const attempt = (code?: string) => sessionService.loginUser('visitor', 'Visitor123', WARD, code)
    expect(await attempt()).toEqual({ firstFactAuthorization: true })
    // `loginUser` returns before it writes anything when a second step is wanted, so a
    // half-finished login leaves no user name for the next page.
    expect($zanvikCookieStore.get('zanvik.user')).toBeUndefined()
    expect(await reasonOf(attempt('1'))).toBe('LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY')
    server.hospital.expireOneTimePasswords()
    expect(await reasonOf(attempt('123456'))).toBe('LOGIN_LABEL_OTP_EXPIRED')
    await sessionService.resendOTP('visitor', 'Visitor123')
    // The awaits in the array run one after another, so the three wrong codes reach the server in
    // order, and only the answer to the last one is compared.
    expect([await reasonOf(attempt('2')), await reasonOf(attempt('3')), await reasonOf(attempt('4'))].at(-1)).toBe(
      'LOGIN_LABEL_MAX_FAILED_ATTEMPTS',
    )
    await sessionService.resendOTP('visitor', 'Visitor123')
    // The same code was refused above as expired. It is accepted now because it has been sent
    // anew.
    expect(await attempt('123456')).toMatchObject({ authenticated: true })
    expect($zanvikCookieStore.get('zanvik.user')).toBe('visitor')
  })
})

describe('a login that fails', () => {
  const first = offlineErrorMessages.networkErrorForFirstTimeLogin
  const wrong = 'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'
  // Each row gives a fault, then the reason on a device that nobody has used and on one where the
  // nurse has logged in. Without a usable answer from the server, a new device has nothing to
  // check the password against and says so, while a used one finds the password wrong by itself.
  // With a 503 or a 401 the reason is the same on both.
  it.each([
    ['nothing', {}, wrong, wrong],
    ['no connection', { request: '*session', cut: true }, first, wrong],
    [
      'a server that is down',
      { request: 'DELETE *session', status: 503 },
      offlineErrorMessages.openmrsServerDownError,
      offlineErrorMessages.openmrsServerDownError,
    ],
    ['a broken login', { request: 'GET *session', status: 500 }, first, wrong],
    [
      'a page in place of an answer',
      { request: 'GET *session', status: 200, body: '<html>Welcome</html>' },
      first,
      wrong,
    ],
    ["a gateway's notice", { request: 'GET *session', status: 200, body: { message: 'Welcome' } }, first, wrong],
    [
      'a refused login',
      { request: 'GET *session', status: 401 },
      'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY',
      'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY',
    ],
  ])('says why: with %s, on a new device and on one in use', async (_, fault, onNewDevice, onUsedDevice) => {
    const attempt = () => reasonOf(openPage().sessionService.loginUser('nurse', 'wrong', WARD))
    // The row without a fault has no `request`, and gets a function that does nothing, so that
    // both halves of the test run alike.
    const order = () => ('request' in fault ? server.faults.add(fault) : () => {})
    const takeBack = order()
    expect(await attempt()).toBe(onNewDevice)
    // The login that turns the device into a used one needs a working server, so the fault is
    // lifted for it and ordered again afterwards.
    takeBack()
    await logIn('nurse', 'Nurse123')
    order()
    expect(await attempt()).toBe(onUsedDevice)
  })
})

describe('without the server', () => {
  it('lets in the last user, with the rights that the device knows, and nobody else', async () => {
    await logIn('Nurse', 'Nurse123')
    await openPage().sessionService.destroy()
    loseServer()
    // Only the case of the password is wrong here. Names are compared without regard to case, so
    // 'NURSE' gets in further down, but passwords are not.
    expect(await reasonOf(openPage().sessionService.loginUser('nurse', 'nurse123'))).toBe(
      'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY',
    )
    expect(await reasonOf(openPage().sessionService.loginUser('doctor', 'Doctor123'))).toBe(
      'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY',
    )
    const { session } = await logIn('NURSE', 'Nurse123')
    expect(session.currentUser?.privileges.length).toBeGreaterThan(5)
  })

  it.each(['*', 'GET */session'])(
    'doesn’t wait long for a server that neither answers nor fails: %s',
    async request => {
      await logIn('Nurse', 'Nurse123')
      vi.useFakeTimers()
      server.faults.add({ request, delay: 600_000 })
      const loggedIn = vi.fn()
      // Not awaited, because it can't finish before the fake clock is moved. The answers are held
      // back for 600 seconds and the clock moves by 10, so the login must have stopped waiting and
      // used the device's records.
      void logIn('Nurse', 'Nurse123').then(loggedIn)
      await vi.advanceTimersByTimeAsync(10_000)
      expect(loggedIn).toHaveBeenCalled()
    },
  )

  it('takes a changed password, and the old one no longer', async () => {
    const { sessionService } = await logIn('nurse', 'Nurse123')
    // A 200 whose body doesn't confirm the change counts as a failure. `changePassword` updates
    // the stored password only after a confirmed answer, so neither this attempt nor the refused
    // 'weak' may open the device later.
    server.faults.add({ request: 'POST *password', status: 200, body: { message: 'Welcome' }, times: 1 })
    await expect(sessionService.changePassword('', 'Nurse123', 'Never789')).rejects.toMatchObject({ status: 502 })
    await sessionService.changePassword('', 'Nurse123', 'Better456')
    await expect(sessionService.changePassword('', 'Better456', 'weak')).rejects.toMatchObject({ status: 500 })
    loseServer()
    const attempts = ['Nurse123', 'weak', 'Better456'].map(password =>
      reasonOf(sessionService.loginUser('nurse', password)),
    )
    expect((await Promise.all(attempts)).map(outcome => outcome === 'accepted')).toEqual([false, false, true])
  })

  it('knows a user who logs in by another name than the user name', async () => {
    // The server answers the typed name 'nurse' with a record of another user name. Both names are
    // kept, so the typed one still finds the user once the server is gone.
    server.faults.add({
      request: 'GET */user',
      status: 200,
      body: { results: [{ uuid: accountOf('nurse')?.uuid, username: 'hrawal' }] },
    })
    await logIn('nurse', 'Nurse123')
    server.faults.clear()
    loseServer()
    expect((await logIn('nurse', 'Nurse123')).session.currentUser?.username).toBe('hrawal')
  })

  it('lets in the last user, and not the one before, also when the page of that login was closed halfway', async () => {
    await logIn('nurse', 'Nurse123')
    // Stops after `loginUser`, as if the page were closed before the user was loaded. The next
    // page has to finish the job, and with it replace the nurse as the last user.
    await openPage().sessionService.loginUser('doctor', 'Doctor123')
    const next = openPage().sessionService
    await next.loadCredentials()
    await next.destroy()
    loseServer()
    expect(await reasonOf(logIn('nurse', 'Nurse123'))).toBe('LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY')
    expect((await logIn('doctor', 'Doctor123')).session.currentUser?.username).toBe('doctor')
  })

  it('never gives a user the identity of the one before', async () => {
    await logIn('doctor', 'Doctor123')
    const { sessionService, session } = openPage()
    await sessionService.loginUser('nurse', 'Nurse123')
    loseServer()
    // The device still knows the doctor, but under another name than the one logged in. With no
    // record for the nurse from either side, loading must fail and not fall back on the doctor.
    expect(await reasonOf(sessionService.loadCredentials())).toBe('Could not get roles for the current user.')
    expect(session.currentUser).toBeNull()
  })

  it('finds the last user again after somebody else has failed to log in', async () => {
    await logIn('nurse', 'Nurse123')
    server.faults.add({ request: 'GET *provider', status: 500, times: 1 })
    expect(await reasonOf(logIn('doctor', 'Doctor123'))).toBe('COULD_NOT_GET_PROVIDER')
    // The doctor's password was right, so the server had opened a session. `turnAway` ends it when
    // the login is new, or the next person on the device could work under it.
    expect(server.hospital.sessions.size).toBe(0)
    loseServer()
    const { session, sessionService, offlineService } = await logIn('nurse', 'Nurse123')
    await sessionService.loadProviders()
    expect(session.currentProvider?.display).toMatch(/nurse/i)
    // The failed login had asked for the doctor's record in between. `userNamed` restores the
    // previous user's records before it returns them, so other readers of the store see the nurse
    // again.
    expect(offlineService.getItem('userData')).toMatchObject({ results: [{ username: 'nurse' }] })
  })
})

describe('the rights of the user', () => {
  it('are asked for once after each login, however the name was typed', async () => {
    await logIn('Nurse', 'Nurse123')
    // Changes the rights only at the server. The device shows the old ones until a new login,
    // which is how the test tells stored records from fetched ones.
    Object.assign(accountOf('nurse') ?? {}, { privileges: ['app:home'] })
    server.journal.clear()
    expect((await openPage().sessionService.loadCredentials()).privileges?.length).toBeGreaterThan(1)
    expect(server.journal.requests).toEqual([])
    await logIn('nurse', 'Nurse123')
    expect((await openPage().sessionService.loadCredentials()).privileges).toEqual([
      { name: 'app:home', retired: false },
    ])
  })

  it('are asked for by the next page when that of the login is closed before they come', async () => {
    await logIn('nurse', 'Nurse123')
    Object.assign(accountOf('nurse') ?? {}, { privileges: ['app:home'] })
    await openPage().sessionService.loginUser('nurse', 'Nurse123')
    // The login is still marked as new, since only a loaded user completes it. This page therefore
    // asks the server, and the one after it must ask nothing.
    expect((await openPage().sessionService.loadCredentials()).privileges).toHaveLength(1)
    server.journal.clear()
    await openPage().sessionService.loadCredentials()
    expect(server.journal.requests).toEqual([])
  })

  it.each([
    { request: 'GET */user', cut: true },
    { request: 'GET */user', status: 200, body: '<html>Welcome</html>' },
    { request: 'GET */user', status: 200, body: { results: [] } },
    { request: 'GET */provider', status: 502 },
  ])('and the provider stay the device’s when no new ones come: %j', async fault => {
    // Fills the device's records, which the second login falls back on when it meets the fault.
    await logIn('nurse', 'Nurse123')
    server.faults.add(fault)
    const { session, sessionService } = await logIn('nurse', 'Nurse123')
    await sessionService.loadProviders()
    expect(session.currentUser?.privileges.length).toBeGreaterThan(1)
    expect(session.currentProvider?.name).toBe('Hema Rawal')
  })

  // `retired` may come as a text. 'false' is a truthy string, so a plain truth test would take
  // provider q for retired and turn the user away; here q counts as active and the login is
  // accepted.
  it.each([
    [[], 'COULD_NOT_GET_PROVIDER'],
    [[{ uuid: 'p', retired: true }], 'YOU_HAVE_NOT_BEEN_SETUP_PROVIDER'],
    [
      [
        { uuid: 'p', retired: 'true' },
        { uuid: 'q', retired: 'false' },
      ],
      'accepted',
    ],
  ])('need an active provider: %j is %s', async (results, outcome) => {
    await logIn('nurse', 'Nurse123')
    server.faults.add({ request: 'GET *provider', status: 200, body: { results } })
    expect(await reasonOf(logIn('nurse', 'Nurse123'))).toBe(outcome)
    expect(openPage().$zanvikCookieStore.get('zanvik.user')).toBe(outcome === 'accepted' ? 'nurse' : undefined)
    server.faults.clear()
    loseServer()
    // A refusal has to outlast the connection: `recordsOf` forgets the previous user, so the
    // earlier good login doesn't let the nurse in again.
    expect(await reasonOf(logIn('nurse', 'Nurse123'))).toBe(outcome)
  })

  it('record in the name of the provider that has replaced a retired one', async () => {
    const results = [{ uuid: 'old', retired: true }, { uuid: 'new' }]
    server.faults.add({ request: 'GET *provider', status: 200, body: { results } })
    const { session, sessionService } = await logIn('nurse', 'Nurse123')
    await sessionService.loadProviders()
    // `loadProviders` takes the first stored result, so the retired provider must not stand ahead
    // of the active one by then. A record without `retired` counts as active.
    expect(session.currentProvider?.uuid).toBe('new')
  })

  // The name is what follows the identifier in the display text. Hyphens inside '17-4' and
  // 'Rawal-Dhami' must not split it, 'nurse-Hema' is split without spaces, and a text with no
  // hyphen yields no name.
  it.each([
    ['17-4 - Asha Rawal-Dhami', 'Asha Rawal-Dhami'],
    ['nurse-Hema', 'Hema'],
    ['nurse', undefined],
  ])('come with the provider "%s", named %s', async (display, name) => {
    server.faults.add({ request: 'GET *provider', status: 200, body: { results: [{ uuid: 'p', display }] } })
    const { sessionService } = await logIn('nurse', 'Nurse123')
    expect((await sessionService.loadProviders())?.results[0]?.name).toBe(name)
  })
})

describe('preferences', () => {
  const favourites = (username: string) => accountOf(username)?.userProperties.favouriteObsTemplates
  // Waits, because preferences are sent in the background and a finished login doesn't mean that
  // they have arrived.
  const saved = (username: string, names: string) => vi.waitFor(() => expect(favourites(username)).toBe(names))

  it('reach the server at every change, and the next page', async () => {
    const { session, userService } = await logIn('nurse', 'Nurse123')
    for (const name of ['Vitals', 'History']) {
      session.currentUser?.toggleFavoriteObsTemplate(name)
      await userService.savePreferences()
    }
    // The second choice may be made while the first is still on its way. `send` records an outcome
    // only if the choice it sent is still the latest, so the answer to 'Vitals' can't mark the
    // longer list as sent.
    await saved('nurse', 'Vitals###History')
    const next = openPage()
    await next.sessionService.loadCredentials()
    expect(next.session.currentUser?.favouriteObsTemplates).toEqual(['Vitals', 'History'])
  })

  it('stay on the device without a word when the server doesn’t let the user change an account', async () => {
    const page = await logIn('nurse', 'Nurse123')
    const { session, userService, messagingService } = page
    Object.assign(accountOf('nurse') ?? {}, { privileges: ['app:home'] })
    session.currentUser?.toggleFavoriteObsTemplate('Vitals')
    await userService.savePreferences()
    const refused = server.hospital.habits.refusesMissingRightWith
    // The status for a missing right depends on the kind of server. `Preferences` expects both 401
    // and 403: the first leaves the choice waiting, the second marks it as refused, and either way
    // it stays on the device.
    await vi.waitFor(() => expect(server.journal.sentTo('/user/')[0]?.status).toBe(refused))
    const next = openPage()
    await next.sessionService.loadCredentials()
    expect([messagingService.messages.error, next.session.currentUser?.favouriteObsTemplates]).toEqual([[], ['Vitals']])
  })

  it('stay on the device, each user’s own, until the server can be reached', async () => {
    const { session, userService } = await logIn('nurse', 'Nurse123')
    const takeBack = loseServer()
    session.currentUser?.toggleFavoriteObsTemplate('Vitals')
    await userService.savePreferences()
    // The attempt must have been made and cut before the connection returns, or it could still get
    // through and the check below that nothing arrived would fail.
    await vi.waitFor(() => expect(server.journal.sentTo('/user/')).toHaveLength(1))
    takeBack()
    expect((await logIn('doctor', 'Doctor123')).session.currentUser?.favouriteObsTemplates).toEqual([])
    expect(favourites('nurse')).toBeUndefined()
    // `loadCredentials` sends only what waits under the uuid of the user just loaded. The doctor's
    // login therefore left the nurse's choice alone, and this one sends it.
    expect((await logIn('nurse', 'Nurse123')).session.currentUser?.favouriteObsTemplates).toEqual(['Vitals'])
    await saved('nurse', 'Vitals')
  })

  it('send nobody to the login who has logged in without the server, and arrive after the next login there', async () => {
    // Ends the session at the server first. The login without the server then has none to work
    // under, so the save meets a 401 once the connection is back.
    await logOut(await logIn('nurse', 'Nurse123'))
    const findServer = loseServer()
    const page = await logIn('nurse', 'Nurse123')
    findServer()
    const asked = loginsAsked(page)
    page.session.currentUser?.toggleFavoriteObsTemplate('Vitals')
    await page.userService.savePreferences()
    await vi.waitFor(() => expect(server.journal.sentTo('/user/')[0]?.status).toBe(401))
    expect(asked).not.toHaveBeenCalled()
    await logIn('nurse', 'Nurse123')
    await saved('nurse', 'Vitals')
  })
})

it('ends with a logout: the device stays known, the location too, and the next page asks for a login', async () => {
  await logIn('nurse', 'Nurse123')
  await openPage().sessionService.destroy()
  const page = openPage()
  const { authenticator, sessionService } = page
  const asked = loginsAsked(page)
  await authenticator.authenticateUser()
  // A known device passes `authenticateUser` even with nobody logged in; it is `loadCredentials`
  // that misses the user and asks for the login.
  expect(asked).not.toHaveBeenCalled()
  expect(await reasonOf(sessionService.loadCredentials())).toBe('No User in session. Please login again.')
  expect(asked).toHaveBeenCalledOnce()
  expect(sessionService.getLoginLocationUuid()).toBe('ward-7')

  // Takes away what made the device known, so now the first check fails too.
  localStorage.clear()
  expect(await reasonOf(openPage().authenticator.authenticateUser())).toBe('User not authenticated')
})

it('takes the session at the server along, at once or with the first request that gets through', async () => {
  const online = await logIn('nurse', 'Nurse123')
  await logOut(online)
  expect([online.session.currentUser, server.hospital.sessions.size]).toEqual([null, 0])
  expect(online.navigation.openPage).toHaveBeenCalledExactlyOnceWith('../home/index.html#/login')

  const late = await logIn('nurse', 'Nurse123')
  const findServer = loseServer()
  await logOut(late)
  // The logout went through on the device, but its request was cut, so the session lives on at the
  // server.
  expect(server.hospital.sessions.size).toBe(1)
  findServer()
  const { constants, http, sessionService } = openPage()
  expect(sessionService.lacksServerSession).toBe(false)
  // Any request will do: before it goes out, `isSessionForeign` finds the session left behind and
  // has it deleted.
  await http.get(`${constants.RESTWS_V1}/location`)
  expect(server.hospital.sessions.size).toBe(0)

  const findAgain = loseServer()
  expect((await logIn('nurse', 'Nurse123')).sessionService.lacksServerSession).toBe(true)
  findAgain()
  expect((await logIn('nurse', 'Nurse123')).sessionService.lacksServerSession).toBe(false)
})

it('ends when the server ends it', async () => {
  const page = openPage()
  const { http, constants } = page
  const asked = loginsAsked(page)
  expect(await http.get(constants.userUrl).catch(failure => failure.status)).toBe(401)
  expect(asked).toHaveBeenCalledOnce()
})

it('that the server has not heard of lets synchronisations end without an error, also where an earlier one has run out', async () => {
  await device.setUp('nurse')
  server.hospital.sessions.clear()
  const findServer = loseServer()
  await logIn('nurse', 'Nurse123')
  findServer()
  const page = device.openPage()
  const { encounterService, pageEvents, schedulerService, sessionService } = page
  await sessionService.loadCredentials()
  // Keeps the page from really moving on, and records whether the login page was opened.
  const openPage = vi.spyOn(page.navigation, 'openPage').mockReturnValue()
  answerLoginRequests(page)
  await encounterService.create(anEncounter({ patientUuid: server.hospital.population.uuidAt(0) }))
  // Listens before the synchronisation starts, so that its end can't be missed.
  const ended = new Promise(done => pageEvents.on('syncEnded', ({ result }) => done(result)))
  schedulerService.sync({ delay: 1, repeat: 1 })
  expect(await ended).toBe('loggedOut')
  // Neither an entry in the error log nor a trip to the login page: a user who logged in without
  // the server goes on working.
  expect([await device.store.getAllLogs(), openPage.mock.calls]).toEqual([[], []])
})

describe('a server that answers 401 for a missing right', () => {
  const body = { error: { message: 'Privileges required: Edit Patients' } }

  it('asks nobody to log in who has a session there, and says what is missing', async () => {
    const page = await logIn('nurse', 'Nurse123')
    const [asked, told] = [loginsAsked(page), vi.fn()]
    page.pageEvents.on('event:serverError', told)
    const edit = () => page.http.post(`${page.constants.RESTWS_V1}/person/x`, {}).catch(({ status }) => status)
    server.faults.add({ request: 'POST *person/*', status: 401, body })
    // The elements are evaluated from left to right, so both lists of calls are read after the
    // request has ended. With a session at the server the 401 is passed on as a 403, and its
    // message is told once.
    expect([await edit(), asked.mock.calls, told.mock.calls]).toEqual([403, [], [[body.error.message]]])
    // Without a session the same answer stays a 401 and asks for a login. The count of messages
    // remains at the one from before.
    server.hospital.sessions.clear()
    expect([await edit(), asked.mock.calls.length, told.mock.calls.length]).toEqual([401, 1, 1])
  })

  it('gets the other records of a device, whose synchronisation no longer ends at the refused one', async () => {
    await device.setUp('nurse')
    const { encounterService, offlinePush, sessionService } = device.openPage()
    await sessionService.loadCredentials()
    const [first, second] = [0, 1].map(number =>
      anEncounter({ patientUuid: server.hospital.population.uuidAt(number), encounterUuid: `encounter-${number}` }),
    )
    for (const encounter of [first, second]) if (encounter) await encounterService.create(encounter)
    server.faults.add({ request: 'POST *zanvikencounter', times: 2, status: 401, body })
    for (const _ of [1, 2]) await offlinePush()
    // After two refusals and two pushes the first record has not arrived, but the second has, so a
    // refused record doesn't hold up those behind it.
    expect([0, 1].map(number => server.hospital.encounters.find(`encounter-${number}`) !== undefined)).toEqual([
      false,
      true,
    ])
  })
})
