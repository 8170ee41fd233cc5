/*
 * Plays out what happens when several people, windows and login places share one simulated device,
 * with a simulated hospital server that can be lost, made to answer wrongly or stripped of its
 * sessions. A step opens a page or logs in, and a page opened afterwards shows what the earlier
 * ones left in the browser's storage, cookies and databases. The order of openings and logins is
 * therefore the substance of a test. A fresh device is made before each test, and attempts that
 * may be refused are turned into booleans, so that a refusal can be compared together with the
 * number of times a login was asked for.
 */
import { observable } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { programs } from '../../../sandbox/server/hospital/programs/catalogue'
import { aDevice, type DevicePage, type TestDevice } from '../../../tests/device/testDevice'
import { storeOf } from '../offline/store/storeOf'
import { RouterNavigation } from '../page/routing/navigation'
import { anEncounter, people } from '../records/testRecords'
import { encounterProviders } from '../strategies/encounterProviders'
import { ProgramService } from '../strategies/shared/programService'
import { pause } from '../util/calls/pause'
import { DateUtil } from '../util/dates/dateUtil'
import { answerLoginRequests } from './leaving/loginRequests'
import { logOut } from './leaving/logOut'
import { watchLogin } from './leaving/watchLogin'

/**
 * The uuid is what a page answers as its login location; the display names the local database, so
 * a login here works on "Ward 7_db" and one at OPD on "OPD_db".
 */
const WARD = { uuid: 'ward-7', display: 'Ward 7' }
const OPD = { uuid: 'opd', display: 'OPD' }
const PATH = { path: '/' }

let device: TestDevice
beforeEach(async () => {
  device = await aDevice()
})
// Runs after a failed expectation too, so that fake timers do not leak into later tests, which
// wait for real promises and pauses.
afterEach(() => void vi.useRealTimers())

/**
 * A rejection of whatever kind becomes false, so a test that needs to know why an attempt failed
 * has to look at something else as well, such as the events that were raised.
 */
const succeeds = (attempt: Promise<unknown>) => attempt.then(() => true).catch(() => false)

/**
 * True when the device lets the person in on what it has stored itself. The server is found again
 * whether the login worked or not, so the steps after it run with a network. A login that works
 * stays behind on the device, and some tests build on that.
 */
async function getsInWithoutServer(username: string, password: string): Promise<boolean> {
  const findServer = device.loseServer()
  return succeeds(device.logIn(username, password, WARD)).finally(findServer)
}

/** The online client has the origin of the browser app. */
function onlinePage(): DevicePage {
  // The answer of isOfflineApp is replaced before the page is handed out, so that the login calls
  // made on it already run as those of the online client.
  const page = device.openPage()
  page.offlineService.isOfflineApp = () => false
  return page
}

/**
 * The place is OPD, while the nurse of the browser app logs in at WARD: a location that slips from
 * one client into the other shows up as the wrong uuid.
 */
async function logInOnline(username: string, password: string): Promise<DevicePage> {
  const page = onlinePage()
  await page.sessionService.loginUser(username, password, OPD)
  await page.sessionService.loadCredentials()
  return page
}

/**
 * Counts only what is raised from now on, so it has to be called before the step that may ask for
 * a login.
 */
function loginsAsked({ pageEvents }: DevicePage) {
  const asked = vi.fn()
  pageEvents.on('event:auth-loginRequired', asked)
  return asked
}

describe('a window that stays open', () => {
  /** What each state of a page does as it opens. */
  async function openState(page: DevicePage): Promise<void> {
    // The steps run one after the other, and the first that fails ends the opening: a page whose
    // credentials are refused does not get as far as the providers.
    await page.offlineDbInitialization()
    await page.sessionService.loadCredentials()
    await page.sessionService.loadProviders()
  }

  // The window returned is not the one in which the nurse logged in but a second, opened
  // afterwards. The setting for several login locations is stored before the configuration is
  // initialized, and both precede the opening.
  async function nursesWindow(): Promise<DevicePage> {
    const login = await device.logIn('nurse', 'Nurse123', WARD)
    login.offlineService.setItem('allowMultipleLoginLocation', true)
    await login.offlineConfigInitialization()
    const page = device.openPage()
    await openState(page)
    return page
  }

  it('asks for a login, once, after a logout in another', async () => {
    const page = await nursesWindow()
    const asked = loginsAsked(page)
    // The clock has to be replaced before watchLogin starts, or its timers would run in real time
    // and advancing the clock would not reach them.
    vi.useFakeTimers()
    watchLogin(page)
    vi.advanceTimersByTime(5000)
    expect(asked).not.toHaveBeenCalled()
    // Another page ends the login, so the watching window can learn of it only from what they
    // share. Five seconds must bring exactly one request, after five quiet ones before.
    await device.openPage().sessionService.destroy()
    vi.advanceTimersByTime(5000)
    expect(asked).toHaveBeenCalledOnce()
  })

  it('opens no further screen under the next login, and leaves that login alone', async () => {
    const page = await nursesWindow()
    const asked = loginsAsked(page)
    await device.logIn('doctor', 'Doctor123', OPD)
    // Both results are compared at once: the opening has to fail, and the window has to ask for a
    // login exactly once while doing so.
    expect([await succeeds(openState(page)), asked.mock.calls.length]).toEqual([false, 1])
    expect((await device.openPage().sessionService.loadCredentials()).username).toBe('doctor')
  })

  it('is closed to everybody once the server has ended the session, but for what is unsaved, until the same person is back', async () => {
    const page = await nursesWindow()
    // The replacement does nothing but record its calls, so the page under test stays where it is
    // and can be questioned further.
    const openPage = vi.spyOn(page.navigation, 'openPage').mockReturnValue()
    answerLoginRequests(page)
    // Observable, so that a MobX reaction which reads the watched function notices when hasEntries
    // turns false; a plain object would change silently.
    const form = observable({ hasEntries: true })
    page.session.watchForm(() => form.hasEntries)
    // A failed request yields its status as an ordinary value, which lets the test compare 401
    // without catching anything.
    const ask = () => page.http.get(page.constants.userUrl).catch(({ status }) => status)
    device.server.hospital.sessions.clear()
    expect(await ask()).toBe(401)
    // The same ended session has two outcomes: a new page gets no credentials, while the window
    // with unsaved entries goes on as the nurse.
    expect(await succeeds(device.openPage().sessionService.loadCredentials())).toBe(false)
    expect((await page.sessionService.loadCredentials()).username).toBe('nurse')

    await device.logIn('nurse', 'Nurse123', WARD)
    form.hasEntries = false
    // Leaves real time for a late move to another page, which would otherwise come after the check
    // and go unnoticed.
    await pause(20)
    expect([page.sessionService.hasLogin, openPage.mock.calls]).toEqual([true, []])
    // Now nothing is unsaved, so the second end of the session does lead to another page. No call
    // was recorded up to here, hence the single one belongs to this end.
    device.server.hospital.sessions.clear()
    await ask()
    await vi.waitFor(() => expect(openPage).toHaveBeenCalledOnce())
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
  })

  it('keeps its user, database, location and provider for what is unsaved', async () => {
    const page = await nursesWindow()
    const actedFor = page.constants.grantProviderAccessDataCookieName
    // A function, because the four values are read anew after the doctor's login has changed what
    // the windows share.
    const own = () => [
      page.session.currentUser?.username,
      storeOf(page).getCurrentDbName(),
      page.sessionService.getLoginLocationUuid(),
      encounterProviders(page)[0]?.display,
    ]
    page.session.watchForm(() => true)
    const next = await device.logIn('doctor', 'Doctor123', OPD)
    await openState(next)
    // The doctor's window chooses a clinician to act for. The nurse's window opens its next state
    // after that and must still name its own provider.
    next.$zanvikCookieStore.put(actedFor, { uuid: 'surgeon' }, PATH)
    await openState(page)
    expect(own()).toEqual(['nurse', 'Ward 7_db', 'ward-7', expect.stringContaining('Hema Rawal')])

    // The other direction: what the nurse's window chooses now must not reach a page opened later,
    // which belongs to the doctor's login and gets "surgeon" and "OPD_db".
    page.$zanvikCookieStore.put(actedFor, { uuid: 'midwife' }, PATH)
    const later = device.openPage()
    expect([encounterProviders(later), storeOf(later).getCurrentDbName()]).toEqual([[{ uuid: 'surgeon' }], 'OPD_db'])
  })
})

it('a window that another one opens records for the day and the clinician of that one, whatever a third has chosen', async () => {
  const navigation = { navigation: RouterNavigation }
  // No real window opens; the page that the test opens right after following the link plays its
  // part.
  vi.spyOn(window, 'open').mockReturnValue(null)
  await device.logIn('doctor', 'Doctor123', OPD)
  const aWindow = async () => {
    const page = device.openPage(navigation)
    page.retrospectiveEntryService.initializeRetrospectiveEntry()
    await page.sessionService.loadCredentials()
    return page
  }
  const context = ({ $zanvikCookieStore, constants, retrospectiveEntryService }: DevicePage) => [
    DateUtil.getDateWithoutTime(retrospectiveEntryService.getRetrospectiveDate()),
    $zanvikCookieStore.get(constants.grantProviderAccessDataCookieName),
  ]
  // Both windows exist before either chooses anything, so neither inherits the choice of the
  // other.
  const [backDated, today] = [await aWindow(), await aWindow()]
  backDated.retrospectiveEntryService.resetRetrospectiveEntry('2026-12-01')
  backDated.$zanvikCookieStore.put(backDated.constants.grantProviderAccessDataCookieName, { uuid: 'surgeon' }, PATH)
  // This choice comes last. If a new window simply took the latest choice on the device, the one
  // opened from backDated would lose its date, and the comparison below would fail.
  today.retrospectiveEntryService.resetRetrospectiveEntry()
  for (const opener of [backDated, today]) {
    opener.navigation.follow('#/consultation', { inNewWindow: true })
    expect(context(await aWindow())).toEqual(context(opener))
  }
  // Equal contexts alone would also be found if both were empty, so the back-dated one is checked
  // against its actual values.
  expect(context(backDated)).toEqual(['2026-12-01', { uuid: 'surgeon' }])
})

it('a window opened after a login at another place is there with its location and its database', async () => {
  const first = await device.logIn('nurse', 'Nurse123', WARD)
  first.offlineService.setItem('allowMultipleLoginLocation', true)
  await first.offlineConfigInitialization()
  const opener = device.openPage({ navigation: RouterNavigation })
  await opener.sessionService.loadCredentials()
  // The opener loaded its credentials for Ward 7 before this login. The window it opens must
  // follow the newer login and not the opener, unlike the day and the clinician in the test above.
  await device.logIn('nurse', 'Nurse123', OPD)
  vi.spyOn(window, 'open').mockReturnValue(null)
  opener.navigation.follow('#/consultation', { inNewWindow: true })
  const opened = device.openPage()
  await opened.offlineDbInitialization()
  expect([opened.sessionService.getLoginLocationUuid(), storeOf(opened).getCurrentDbName()]).toEqual(['opd', 'OPD_db'])
})

it('the next user records for today and in their own name, also when the page of their login was closed halfway', async () => {
  const doctor = await device.logIn('doctor', 'Doctor123', OPD)
  doctor.retrospectiveEntryService.resetRetrospectiveEntry('2026-12-01')
  doctor.$zanvikCookieStore.put(doctor.constants.grantProviderAccessDataCookieName, { uuid: 'surgeon' }, PATH)
  // Only loginUser runs on this page; neither the credentials nor the providers are loaded there.
  // Whatever clears the doctor's date and clinician must therefore not depend on those later
  // steps.
  await device.openPage().sessionService.loginUser('nurse', 'Nurse123', WARD)

  const next = device.openPage()
  await next.sessionService.loadCredentials()
  await next.sessionService.loadProviders()
  next.retrospectiveEntryService.initializeRetrospectiveEntry()
  // Null stands for no back date, which means that entries count for today.
  expect(next.retrospectiveEntryService.getRetrospectiveDate()).toBeNull()
  expect(encounterProviders(next)).toMatchObject([{ display: expect.stringContaining('Hema Rawal') }])
})

it('on a tablet, where all windows share the shell, each reads its own database after the other has used it', async () => {
  device = await aDevice({ platform: 'android' })
  const windows = []
  // Both databases are opened and filled before either is read. By then the second was used last,
  // so a first window that read the database in use would find Meera instead of Meena.
  for (const [name, patient] of [
    ['Ward 7_db', people.meena],
    ['OPD_db', people.meera],
  ] as const) {
    const page = device.openPage()
    const store = storeOf(page)
    store.init(await store.initSchema(name))
    await store.createPatient({ patient })
    await store.insertEncounterData(anEncounter({ patientUuid: patient.uuid }))
    windows.push({ page, store, uuid: patient.uuid })
  }
  for (const { store, uuid } of windows) expect(await store.getEncountersByPatientUuid(uuid)).toHaveLength(1)
  // An empty search text finds whoever is in the database. The expected array has one element and
  // the lengths must agree, so a patient of the other window would fail the test.
  for (const { page, uuid } of windows)
    expect((await page.patientService.search('')).data.pageOfResults).toMatchObject([{ uuid }])
})

describe('the stored password', () => {
  // The name is typed as "Nurse" although the login stored is that of "nurse": a refusal has to
  // count for the same account whatever the case of the letters.
  const attempt = (password: string, code?: string) =>
    succeeds(device.openPage().sessionService.loginUser('Nurse', password, WARD, code))
  // The fault holds for all session requests until the function returned here is called.
  const answer = (fault: object) => device.server.faults.add({ request: 'GET */session', ...fault })
  // A refusal arrives with status 200 and shows only in the body. The same body with status 401
  // counts as an error and leaves the stored password alone, as a case below expects.
  const refusal = { status: 200, body: { authenticated: false } }
  beforeEach(async () => void (await device.logIn('nurse', 'Nurse123', WARD)))

  it('opens the device no more once the server has refused it; the rest of the login stays', async () => {
    const takeBack = answer(refusal)
    await attempt('Nurse123')
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(false)
    // An exact comparison: a password left among these fields would fail it.
    expect(device.openPage().offlineService.getItem('LoginInformation')).toEqual({
      username: 'nurse',
      currentLocation: WARD,
    })
    // The fault has to go first, or the new login would be refused like the one before.
    takeBack()
    await device.logIn('nurse', 'Nurse123', WARD)
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
  })

  // None of these answers proves the stored password wrong: the first refuses a different one, the
  // second may be due to the one-time code, and the last two are no proper refusals.
  it.each([
    ['another password is refused', refusal, 'wrong', undefined],
    ['a one-time password is refused', refusal, 'Nurse123', '1'],
    ['a page comes', { status: 200, body: '<html>Welcome</html>' }, 'Nurse123', undefined],
    ['an error comes', { status: 401, body: { authenticated: false } }, 'Nurse123', undefined],
  ])('stays when %s', async (_, fault, password, code) => {
    answer(fault)
    await attempt(password, code)
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
  })

  it.each([
    [14, true],
    [16, false],
  ])('refused %i minutes after a wrong one, when the account may be locked, stays: %s', async (minutes, stays) => {
    await attempt('wrong')
    // Moves the device's clock instead of waiting: 14 minutes are 840,000 ms, and the refusal may
    // still come from a lock; after 16, or 960,000 ms, it counts against the password.
    device.time = new Date(device.time.getTime() + minutes * 60_000)
    answer(refusal)
    await attempt('Nurse123')
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(stays)
  })

  it('stays for an account that may be locked, although somebody else has been let in since', async () => {
    await attempt('wrong')
    // Another account's success must not wipe out the nurse's wrong attempt, which is the reason
    // to doubt the refusal that follows.
    await logInOnline('doctor', 'Doctor123')
    answer(refusal)
    await attempt('Nurse123')
    expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
  })
})

it.each([
  ['somebody else', 'doctor', 'Doctor123'],
  ['its own user, at another location,', 'nurse', 'Nurse123'],
])('a login of %s in the online client leaves the browser app to its own last login', async (_, name, password) => {
  await device.logIn('nurse', 'Nurse123', WARD)
  const online = await logInOnline(name, password)
  expect((await online.sessionService.loadProviders())?.results[0]?.display).toMatch(new RegExp(name, 'i'))

  const app = device.openPage()
  const asked = loginsAsked(app)
  // The server has a session by now, but it was opened by the online client, so the browser app
  // must ask for a login instead of using it.
  expect([await succeeds(app.sessionService.loadCredentials()), asked.mock.calls.length]).toEqual([false, 1])
  expect(app.offlineService.getItem('userData')).toMatchObject({ results: [{ username: 'nurse' }] })
  expect(app.sessionService.getUsualLocationUuid()).toBe(WARD.uuid)
  expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
  // Works again because the login without the server on the line before has renewed the browser
  // app's own.
  expect((await device.openPage().sessionService.loadCredentials()).username).toBe('nurse')
})

it('a logout of the online client leaves no name of a patient in the browser, and the browser app its own login', async () => {
  await device.logIn('nurse', 'Nurse123', WARD)
  const online = await logInOnline('doctor', 'Doctor123')
  online.session.currentUser?.addToRecentlyViewed({ uuid: '1', name: 'Phulmaya Sunar', identifier: 'ZAN1' })
  await online.userService.savePreferences()
  // Makes sure that the name was stored at all; without this the check after the logout would pass
  // for nothing.
  expect(JSON.stringify({ ...localStorage })).toContain('Phulmaya')
  await logOut(online)
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain('Phulmaya')
  expect(await getsInWithoutServer('nurse', 'Nurse123')).toBe(true)
})

it('a session that a logout without a network has left ends with the first request of the online client, too', async () => {
  const online = await logInOnline('doctor', 'Doctor123')
  const findServer = device.loseServer()
  await logOut(online)
  findServer()
  // The logout could not reach the server, so its session outlives it. The new page does not know
  // that yet, and its first request, whatever it is for, has to end the session.
  expect(device.server.hospital.sessions.size).toBe(1)
  const { constants, http, sessionService } = onlinePage()
  expect(sessionService.lacksServerSession).toBe(false)
  await http.get(`${constants.RESTWS_V1}/location`)
  expect([device.server.hospital.sessions.size, sessionService.lacksServerSession]).toEqual([0, true])
})

it('an open page of the browser app works on when its user also logs in to the online client', async () => {
  const app = await device.logIn('nurse', 'Nurse123', WARD)
  await logInOnline('nurse', 'Nurse123')
  await app.sessionService.loadCredentials()
  expect(app.sessionService.getLoginLocationUuid()).toBe(WARD.uuid)
})

it('the online client does not take over a login that the server has never seen', async () => {
  await device.logIn('nurse', 'Nurse123', WARD)
  await logInOnline('doctor', 'Doctor123')
  // The device lets the nurse in and the server learns nothing of it. A page of the online client
  // must then be refused and not continue under either name.
  await getsInWithoutServer('nurse', 'Nurse123')
  expect(await succeeds(onlinePage().sessionService.loadCredentials())).toBe(false)
})

// Two ways to get no usable answer: the connection is cut, or something in between replies with
// status 200 and a body that says nothing about a login.
it.each([
  ['nobody', { cut: true }],
  ['a gateway', { status: 200, body: { message: 'Welcome' } }],
])(
  'after a login that %s answered, the browser app never works at the server under that of somebody else in the online client',
  async (_, answer) => {
    await device.logIn('nurse', 'Nurse123', WARD)
    await logInOnline('doctor', 'Doctor123')
    const findServer = device.server.faults.add({ request: '*', ...answer })
    const app = await device.logIn('nurse', 'Nurse123', WARD)
    const asked = loginsAsked(app)
    const patient = device.server.hospital.population.uuidAt(0)
    const program = programs.at(-1)?.uuid ?? ''
    // Enrolling writes to the server, so under the doctor's session the nurse's work would be
    // recorded for the wrong person.
    const enrol = () =>
      succeeds(new ProgramService(app).enrollPatientToAProgram(patient, program, device.time, null, {}))
    // While the server cannot be reached the enrolment just fails, since a new login would not
    // help. Once it can be, the page asks for one, and only after that login does the enrolment go
    // through.
    expect([await enrol(), asked.mock.calls.length]).toEqual([false, 0])
    findServer()
    expect([await enrol(), asked.mock.calls.length]).toEqual([false, 1])
    await device.logIn('nurse', 'Nurse123', WARD)
    expect(await enrol()).toBe(true)
  },
)
