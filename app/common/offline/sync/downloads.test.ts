/*
 * Runs a device's downloads (configuration, reference data, markers and event log) against a small
 * server inside the test, and checks what was asked for, what was stored and what the user was
 * shown. A test sets `answers`, calls a service of `page`, then looks at `requests`,
 * `device.store` and the messages. `answers` is consulted at each request, so one test can play
 * several synchronisations by replacing it in between. Where only the later run counts, `requests`
 * is emptied first. Device, page and counters are made anew before each test.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import type { NearServer } from '../../../../sandbox/server/adapter'
import { aDevice, type DevicePage, type TestDevice } from '../../../../tests/device/testDevice'
import { synchronise } from './syncOutcome'

/**
 * What is left out is filled in by the server below: status 200, an empty answer that suits the
 * path, and the tag "1". A negative status stands for a connection that breaks off.
 */
interface Answer {
  readonly status?: number
  readonly body?: string
  readonly etag?: string
}

/**
 * Returning undefined leaves a request to the default answer, so a test needs to name only the
 * paths that it cares about.
 */
let answers: (path: string, request: Request) => Answer | undefined
let requests: Request[]
let device: TestDevice
let page: DevicePage
/**
 * Counts how often the scheduler stage became null with a restart asked for. Tests of failures
 * expect exactly one.
 */
let restarts: number

/**
 * The first match decides: an address with both identifiertype and /v1/ in it gets a bare list,
 * not a record with results. Search strings are part of what is matched, as some resources are
 * told apart only by their parameters.
 */
const emptyAnswer = (path: string) =>
  /identifiertype|HierarchyLevels/.test(path)
    ? '[]'
    : path.includes('globalproperty')
      ? ''
      : path.includes('/v1/')
        ? '{"results":[]}'
        : '{}'

/** A server that says what a test wrote down, and otherwise has everything. */
beforeEach(async () => {
  requests = []
  answers = () => undefined
  // The request is recorded before it is answered, so requests that fail count as well.
  const fetch: NearServer['app']['fetch'] = (request, { incoming }) => {
    requests.push(request)
    const { pathname, search } = new URL(request.url)
    const {
      status = 200,
      body = emptyAnswer(pathname + search),
      etag = '"1"',
    } = answers(pathname + search, request) ?? {}
    // Cutting the socket makes the client see a lost connection instead of an answer. The function
    // must still return a Response, and its constructor throws on a status below 200, hence the
    // 200 further down.
    if (status < 0) incoming.socket.destroy()
    // The Response constructor throws when a 204 or 304 is given a body, even an empty text, so
    // these get null.
    const hasBody = status >= 200 && status !== 304 && status !== 204
    return new Response(hasBody ? body : null, { status: status < 0 ? 200 : status, headers: { ETag: etag } })
  }
  device = await aDevice({ network: { fetch } })
  page = device.openPage()
  restarts = 0
  // The listener has to be in place before a test starts a download, or the restart after a
  // failure would be missed.
  page.pageEvents.on('schedulerStage', (stage, restart) => {
    if (stage === null && restart) restarts++
  })
})

/** This server logs nobody in. */
function rememberLogin(currentLocation: object): void {
  // Leaves on the device what the location requests read after a login. The provider's uuid
  // returns as the first part of the markers path.
  page.offlineService.setItem('LoginInformation', { username: 'nurse', currentLocation })
  page.offlineService.setItem('providerData', { results: [{ uuid: 'hema' }] })
}

/**
 * In the order of the requests, with null for one that was sent without a tag.
 */
const tags = () => requests.map(request => request.headers.get('If-None-Match'))
/**
 * The last part of the path keeps its search string, so a request to the event log reads like
 * "forms?filterBy=...".
 */
const asked = () => requests.map(({ url }) => url.split('/').at(-1))
const shown = () => page.messagingService.messages.error.map(({ value }) => value)

describe('configuration', () => {
  it('is stored by module with its tag, and asked for with that tag the next time', async () => {
    answers = path =>
      path.endsWith('home.json') ? { body: '{"offline-config.json":{"schedulerInterval":60000}}' } : undefined
    await page.offlineConfigInitialization()
    // Nothing is stored yet, so no request may carry a tag: a 304 would confirm a copy that the
    // device does not have.
    expect([asked(), tags()]).toEqual([
      ['home.json', 'registration.json', 'clinical.json'],
      [null, null, null],
    ])
    expect([await device.store.getConfig('clinical'), localStorage.getItem('schedulerInterval')]).toMatchObject([
      { value: {}, etag: '"1"' },
      '60000',
    ])

    requests = []
    answers = () => ({ status: 304 })
    // Only with several login locations is a fourth file asked for. It has no stored copy yet,
    // which is why the last tag is null while the three modules send theirs.
    page.offlineService.setItem('allowMultipleLoginLocation', true)
    await page.offlineConfigInitialization()
    expect([asked().at(-1), tags()]).toEqual(['dbNameCondition.json', ['"1"', '"1"', '"1"', null]])
  })

  it('passes over a module that the server refuses, reports it, and keeps the interval it has by default', async () => {
    answers = path => (path.endsWith('registration.json') ? { status: 404 } : undefined)
    await page.offlineConfigInitialization()
    // The refused module stands between the two others, so three requests show that the run went
    // on after the 404.
    expect(requests).toHaveLength(3)
    expect([await device.store.getAllLogs(), localStorage.getItem('schedulerInterval')]).toMatchObject([
      [{ responseStatus: 404 }],
      '900000',
    ])
  })

  // None of these is a bundle of files, though most arrive with status 200. The last is even a
  // valid record, but its key is no file name.
  it.each([
    { status: 503 },
    { status: 204 },
    { body: '<html>Down for maintenance</html>' },
    { body: '[]' },
    { body: '{"message":"Back soon"}' },
  ])('stays as it is stored, and is not called current, after %j', async answer => {
    await page.offlineConfigInitialization()
    // The bad answer brings a new tag. Were "2" stored beside the old files, the server would
    // later answer 304 and the device would never fetch the real ones.
    answers = path => (path.endsWith('registration.json') ? { ...answer, etag: '"2"' } : { status: 304 })
    // Three requests for each run. The unreadable answer is not asked for a second time, since
    // that happens only to requests without a tag.
    expect([await page.offlineConfigInitialization(), requests.length]).toEqual(['failed', 6])
    expect(await device.store.getConfig('registration')).toMatchObject({ value: {}, etag: '"1"' })
  })

  it('keeps its files when the server publishes none for a while, and names the module', async () => {
    answers = path => (path.endsWith('clinical.json') ? { body: '{"app.json":{}}' } : undefined)
    await page.offlineConfigInitialization()
    // The default answer for the module is now an empty record, which is valid but holds no files.
    answers = () => undefined
    await page.offlineConfigInitialization()
    expect([(await device.store.getConfig('clinical'))?.value, shown()]).toEqual([
      { 'app.json': {} },
      [expect.stringContaining('clinical/clinical.json')],
    ])
  })

  // A bundle that cannot be parsed fails the whole run. A single broken file inside a readable
  // bundle is only named, and the run succeeds.
  it.each([
    ['a bundle', '{"app.json": {', 'home/home.json', 'failed'],
    ['the settings of the synchronisation', '{"offline-config.json": "{"}', 'home/offline-config.json', 'succeeded'],
  ])('is named when %s cannot be read, and the interval stays', async (_, body, file, result) => {
    // Differs from the default of 900000, so the check can tell an interval that was kept from one
    // that was reset.
    page.offlineService.setItem('schedulerInterval', 60000)
    answers = path => (path.endsWith('home.json') ? { body } : undefined)
    expect(await page.offlineConfigInitialization()).toBe(result)
    expect([shown(), localStorage.getItem('schedulerInterval')]).toEqual([[expect.stringContaining(file)], '60000'])
  })

  it('keeps of each broken file the one that it has, takes the others, and names those', async () => {
    // In the second bundle the dashboard is a text that does not parse and the script has a syntax
    // error, so only the visit file is fit to replace its predecessor.
    const bundles = [
      { 'dashboard.json': { old: {} }, 'visit.json': { old: {} }, 'formConditions.js': 'var old' },
      { 'dashboard.json': '{ "new": ', 'visit.json': { new: {} }, 'formConditions.js': 'not a script (' },
    ]
    for (const bundle of bundles) {
      answers = path => (path.endsWith('clinical.json') ? { body: JSON.stringify(bundle) } : undefined)
      expect(await page.offlineConfigInitialization()).toBe('succeeded')
    }
    expect((await device.store.getConfig('clinical'))?.value).toEqual({ ...bundles[0], 'visit.json': { new: {} } })
    const files = ['dashboard.json', 'formConditions.js'].map(file => expect.stringMatching(`in clinical/${file}$`))
    expect(shown()).toEqual(expect.arrayContaining(files))
  })

  // After the second bundle the dashboard, now missing, and the script, now empty, are kept. The
  // extension is gone because the server no longer has it, and the visit file was broken from the
  // start, so there was no copy to keep.
  it('keeps what a half-copied folder lacks, or holds as an empty file, and lets the hospital take back other files', async () => {
    const whole = { 'app.json': {}, 'dashboard.json': { old: {} }, 'formConditions.js': 'var old' }
    const bundles = [
      { ...whole, 'extension-tb.json': {}, 'visit.json': '{ "broken": ' },
      { 'app.json': {}, 'formConditions.js': '' },
    ]
    for (const bundle of bundles) {
      answers = path => (path.endsWith('clinical.json') ? { body: JSON.stringify(bundle) } : undefined)
      await page.offlineConfigInitialization()
    }
    expect((await device.store.getConfig('clinical'))?.value).toEqual(whole)
    const files = ['dashboard.json', 'formConditions.js'].map(file => expect.stringMatching(`in clinical/${file}$`))
    expect(shown()).toEqual(expect.arrayContaining(files))
  })

  // In turn: no rule at all, since JSON.stringify drops undefined; a syntax error; a function
  // under another name; one that throws when called, as `place` is not defined; and one that knows
  // only Ward, so that its fault shows only when it is tried with OPD.
  it.each([
    undefined,
    'not a script (',
    'Zanvik.Common.Offline.dbNameCondition.gte = () => "typo"',
    'Zanvik.Common.Offline.dbNameCondition.get = () => place',
    'Zanvik.Common.Offline.dbNameCondition.get = (_, place) => ({ Ward: "Ward" })[place]',
  ])('keeps the rule for the databases until a sound one comes, and names %j', async broken => {
    const nameAfter = async (rule: string | undefined) => {
      const body = JSON.stringify({ 'dbNameCondition.js': rule })
      answers = path => (path.endsWith('dbNameCondition.json') ? { body } : undefined)
      await page.offlineConfigInitialization()
      // A page opened after the download has to go by what the device has stored, not by a rule
      // that the first page still holds.
      return device.openPage().dbNameService.getDbName('nurse', 'OPD')
    }
    page.offlineService.setItem('allowMultipleLoginLocation', true)
    page.offlineService.setItem('userData', { results: [{ username: 'nurse' }] })
    rememberLogin({ display: 'OPD' })
    expect(await nameAfter('Zanvik.Common.Offline.dbNameCondition.get = (_, place) => place')).toBe('OPD_db')
    // The elements are evaluated from left to right, so the messages are read after the broken
    // rule has been downloaded.
    expect([await nameAfter(broken), shown()]).toEqual(['OPD_db', [expect.stringMatching(/dbNameCondition.js$/)]])
    // A later sound rule must still get through: keeping the old one is no permanent refusal.
    expect(await nameAfter('Zanvik.Common.Offline.dbNameCondition.get = user => user')).toBe('nurse_db')
  })

  it('gets past a page that lies in the cache of the browser', async () => {
    // Plays a cache that holds a login page. The first request, without a tag, gets that page. The
    // repeated one, marked as fresh, carries Cache-Control and reaches the real answer.
    answers = (_, request) => (request.headers.has('Cache-Control') ? undefined : { body: '<html>Log in</html>' })
    expect([await page.offlineConfigInitialization(), (await device.store.getConfig('home'))?.value]).toEqual([
      'succeeded',
      {},
    ])
  })

  it('ends at once without a connection', async () => {
    answers = () => ({ status: -1 })
    await expect(page.offlineConfigInitialization()).rejects.toMatchObject({ status: -1 })
    // A lost connection would fail the other modules too, so they are not tried, unlike after a
    // 404.
    expect([requests.length, restarts]).toEqual([1, 1])
  })
})

it.each([7, '7', [7], { latest: 7 }])('knows what to do with versions that stand as %j', async compatibleVersions => {
  answers = path => (path.includes('offlineMetadata') ? { body: JSON.stringify({ compatibleVersions }) } : undefined)
  await page.appUpdateService.getUpdateInfo()
  // A number, a text and a list with 7 in it are all understood. Only the record, the one case
  // whose JSON contains "latest", must not announce an update.
  expect(page.appUpdateService.isUpdateAvailable()).toBe(!JSON.stringify(compatibleVersions).includes('latest'))
})

describe('reference data', () => {
  it('is what the login needs before a login, and afterwards everything', async () => {
    answers = path =>
      path.includes('locale.allowed.list')
        ? { body: 'en, fr' }
        : path.includes('encounterType.default')
          ? { body: '42' }
          : undefined
    await page.offlineReferenceDataInitialization(false)
    expect((await device.store.getReferenceData('LocaleList'))?.data).toBe('en, fr')
    // Only these two values are fetched without a login; the full run below makes 24 requests.
    expect(requests).toHaveLength(2)

    requests = []
    await page.offlineReferenceDataInitialization(true)
    expect(requests).toHaveLength(24)
    expect((await device.store.getReferenceData('DefaultEncounterType'))?.data).toBe('42')

    requests = []
    answers = (_, request) => ({ status: request.headers.has('If-None-Match') ? 304 : 200 })
    await page.offlineReferenceDataInitialization(true)
    // Person attribute types are asked for without a tag although their stored copy has one, so
    // they come in full each time.
    expect(requests.filter(request => !request.headers.has('If-None-Match')).map(({ url }) => url)).toEqual([
      expect.stringContaining('personattributetype'),
    ])
  })

  // Each body arrives with status 200 but is not the kind of value that its key holds: a page, a
  // record without results, or words where a number is due.
  it.each([
    ['PersonAttributeType', 'personattributetype', '<html>Down for maintenance</html>'],
    ['PersonAttributeType', 'personattributetype', '{"status":"maintenance"}'],
    ['DefaultEncounterType', 'encounterType.default', '<!DOCTYPE html><p>Log in to use this network'],
    ['IdentifierTypes', 'identifiertype', ''],
    ['encounterSessionDuration', 'encountersession', 'Back soon'],
  ])('keeps %s when %s is answered with %j', async (key, request, body) => {
    await page.offlineReferenceDataInitialization(true)
    const stored = await device.store.getReferenceData(key)
    answers = path => (path.includes(request) ? { body, etag: '"2"' } : undefined)
    await expect(page.offlineReferenceDataInitialization(true)).rejects.toMatchObject({ status: 502 })
    // The tag must stay with the data that it came with. The old data under tag "2" would be
    // confirmed as current from then on.
    expect([await device.store.getReferenceData(key), stored?.etag]).toEqual([stored, '"1"'])
  })

  it('goes on, without a word, behind what the present user may not read and the device has', async () => {
    const forbidden = /relationshiptype|personattributetype/
    answers = path => (forbidden.test(path) ? { status: 403 } : undefined)
    // The device has no copy yet, so the first 403 ends the run. This is the one log entry that is
    // still counted at the end.
    await expect(page.offlineReferenceDataInitialization(true)).rejects.toMatchObject({ status: 403 })
    answers = () => undefined
    await page.offlineReferenceDataInitialization(true)

    requests = []
    const told = shown()
    answers = path => (forbidden.test(path) ? { status: 403 } : { etag: '"2"' })
    await page.offlineReferenceDataInitialization(true)
    // With copies at hand neither 403 stops the run, and the log and the messages stay as they
    // were before it.
    expect([requests.length, shown(), (await device.store.getAllLogs()).length]).toEqual([24, told, 1])
    const tagOf = async (key: string) => (await device.store.getReferenceData(key))?.etag
    expect([await tagOf('RelationshipType'), await tagOf('OrderType')]).toEqual(['"1"', '"2"'])
  })

  // A 404 is logged without a message, a 500 is both logged and shown, and a lost connection is
  // shown but not logged, because only statuses from 400 up go into the error log.
  it.each([
    { status: 404, reason: { status: 404 }, texts: [], logged: 1 },
    {
      status: 500,
      reason: { data: expect.stringContaining('OpenMRS is down') },
      texts: [expect.stringContaining('OpenMRS is down')],
      logged: 1,
    },
    { status: -1, reason: { status: -1 }, texts: [expect.stringContaining('connectivity is bad')], logged: 0 },
  ])(
    'ends at the first failure, which is shown and reported once: $status',
    async ({ status, reason, texts, logged }) => {
      answers = path => (path.includes('mrs.genders') ? { status } : undefined)
      await expect(page.offlineReferenceDataInitialization(true)).rejects.toMatchObject(reason)
      // The failing request is the third, so a count of three means that nothing was asked for
      // after it.
      expect([requests.length, restarts, (await device.store.getAllLogs()).length]).toEqual([3, 1, logged])
      expect(shown()).toEqual(texts)
    },
  )
})

describe('what a login location is told of', () => {
  const levels = ['country', 'stateProvince', 'countyDistrict', 'cityVillage'].map(addressField => ({ addressField }))
  // Builds a place inside its parents, the smallest first: place('Rampur', 'East') has the uuid
  // "Rampur < East" and the parent East, whose own parent is null. With the whole path as uuid,
  // the markers request shows which candidate was chosen.
  const place = (...names: string[]): object | null => {
    const [name, ...above] = names
    return name ? { uuid: names.join(' < '), name, parent: place(...above) } : null
  }
  // The order matters: the first has the right name but the wrong district, and the second has the
  // right district but only contains the name. Taking the first hit by either measure would fail.
  const places = ['Rampur < East', 'Naya Rampur < West', 'Rámpur < West', 'Rampura < North'].map(each =>
    place(...each.split(' < '), 'Upper', 'Zanvaria'),
  )
  const village = {
    uuid: 'clinic',
    cityVillage: 'Rampur',
    countyDistrict: 'West',
    stateProvince: 'Upper',
    country: 'Zanvaria',
  }
  const north = { ...village, countyDistrict: 'North' }

  // Runs after the outer beforeEach and so replaces its default answers.
  beforeEach(() => {
    answers = path => {
      if (path.includes('getPossibleAddress')) return { body: JSON.stringify(places) }
      if (path.endsWith('/category')) return { body: '["patient","encounter"]' }
      return { body: '{"patient":["w1"],"encounter":["w2","w1"]}' }
    }
  })

  // West fits two candidates, and the accented one wins because accents do not count in comparing
  // names. North leaves only the longer name. If a level is null or the levels are not known, the
  // path says null instead of guessing.
  it.each([
    ['the place of its name whose parents fit', levels, village, 'Rámpur < West < Upper < Zanvaria'],
    ['one that only contains it, for want of another', levels, north, 'Rampura < North < Upper < Zanvaria'],
    ['no place when a level above is unknown', levels, { ...village, countyDistrict: null }, 'null'],
    ['no place without address levels', undefined, village, 'null'],
  ])('is asked for %s', async (_, known, location, address) => {
    if (known) await device.store.insertReferenceData('AddressHierarchyLevels', known, null)
    rememberLogin(location)
    await page.offlineLocationInitialization()
    expect(decodeURIComponent(requests.at(-1)?.url ?? '')).toContain(`/markers/hema/${address}/clinic`)
  })

  it('is kept with the markers, which go back to the first event for new filters; the categories come last', async () => {
    rememberLogin(village)
    // A device that has read up to e7 with one filter. The server will add w2 to it.
    await device.store.insertMarker('encounter', 'e7', ['w1'])
    const answer = answers
    answers = (path, request) => (path.includes('/markers/') ? { status: 500 } : answer(path, request))
    await expect(page.offlineLocationInitialization()).rejects.toMatchObject({ status: 500 })
    // Categories are stored only once the markers are, so a device whose setup broke off does not
    // look ready to read events.
    expect(page.offlineService.getItem('eventLogCategories')).toBeNull()

    answers = answer
    await page.offlineLocationInitialization()
    // Events before e7 were never read for w2, so reading has to begin again from the first.
    expect(await device.store.getMarker('encounter')).toMatchObject({ lastReadEventUuid: null, filters: ['w1', 'w2'] })
    expect(await device.store.getMarker('patient')).toMatchObject({ lastReadEventUuid: null, filters: ['w1'] })
    await device.store.insertMarker('encounter', 'e8', ['w1', 'w2'])
    await page.offlineLocationInitialization()
    // The server lists the same filters in another order. That adds nothing new, so the place e8
    // is kept.
    expect(await device.store.getMarker('encounter')).toMatchObject({ lastReadEventUuid: 'e8', filters: ['w1', 'w2'] })
    expect([page.offlineService.getItem('eventLogCategories'), page.offlineService.getItem('initSyncFilter')]).toEqual([
      ['patient', 'encounter'],
      ['w2', 'w1'],
    ])
  })
})

describe('the event log', () => {
  const prepared = async (categories: readonly string[]) => {
    page.offlineService.setItem('eventLogCategories', categories)
    // The filters contain a space and an ampersand so that a missing encoding would show in the
    // address.
    for (const category of categories) await device.store.insertMarker(category, null, ['w 1', 'w&2'])
  }
  // Called without arguments it gives an empty page with nothing pending, which ends the reading.
  const events = (...list: { uuid?: string; category: string; object: string }[]) => ({
    body: JSON.stringify({ events: list, pendingEventsCount: list.length }),
  })

  // The former category has no feed, so it yields no events by itself; the device has to fetch the
  // list of categories again.
  it('is asked for anew by devices that know only the former category', async () => {
    await prepared(['transactionalData', 'forms'])
    answers = path => {
      if (path.endsWith('/category')) return { body: '["forms"]' }
      if (path.includes('allowMultipleLoginLocation')) return { body: 'true' }
      return path.endsWith('dbNameCondition.json') ? { status: 404 } : undefined
    }
    await page.offlineSyncService.sync(false)
    expect([
      page.offlineService.getItem('eventLogCategories'),
      page.offlineService.getItem('allowMultipleLoginLocation'),
    ]).toEqual([['forms'], true])
    expect(shown()).toContain('dbNameCondition.json is not present in config')
  })

  it('is read for one login location by a device that is told "false"', async () => {
    await prepared(['transactionalData'])
    answers = path => ({ body: path.endsWith('/category') ? '[]' : 'false' })
    await page.offlineSyncService.sync(false)
    // It must be stored as the boolean, since the text "false" would count as true. With no
    // categories left, the two settings are all that is requested.
    expect([page.offlineService.getItem('allowMultipleLoginLocation'), requests.length]).toEqual([false, 2])
  })

  it('keeps the filters that a login in another window adds while it is read', async () => {
    await prepared(['patient'])
    rememberLogin({ uuid: 'clinic' })
    let login: Promise<unknown> | undefined
    answers = path => {
      if (path.includes('/markers/')) return { body: '{"patient":["w3"]}' }
      if (path.endsWith('/category')) return { body: '["patient"]' }
      // The first request for events starts the login in a second window, and ??= keeps later ones
      // from starting another. The login's own requests are answered by the branches above.
      login ??= device.openPage().offlineLocationInitialization()
      // New events keep coming until 60 requests have been made, so that the login happens while
      // the log is still being read. The empty page then lets the reading end.
      return requests.length < 60
        ? events({ uuid: `e${requests.length}`, category: 'news', object: '/news' })
        : events()
    }
    await synchronise(page, () => page.offlineSyncService.sync(false).then(() => 'succeeded'))
    // The login may finish after the synchronisation, and its filters have to be written before
    // the marker is checked.
    await login
    // The filter w3 is joined to the old ones. The place is null because earlier events have not
    // been read for w3, and the reader must not write its own progress over that.
    expect(await device.store.getMarker('patient')).toMatchObject({
      lastReadEventUuid: null,
      filters: ['w 1', 'w&2', 'w3'],
    })
  })

  it('passes over events of unknown kinds, and encodes what it is asked by', async () => {
    await prepared(['forms'])
    answers = path => (path.includes('uuid=') ? events() : events({ uuid: 'e1', category: 'news', object: '/news' }))
    await page.offlineSyncService.sync(false)
    expect(requests.map(({ url }) => new URL(url).search)).toEqual([
      '?filterBy=w%201&filterBy=w%262',
      '?filterBy=w%201&filterBy=w%262&uuid=e1',
    ])
    // The place moves past an event that the device has no use for; otherwise each synchronisation
    // would fetch it again.
    expect((await device.store.getMarker('forms'))?.lastReadEventUuid).toBe('e1')
  })

  // Joined to a server's address, these could change the host: two slashes begin a new one, URL
  // parsers treat a backslash as a slash and drop tabs, and a leading dot lengthens the host name.
  it.each(['//elsewhere.test/form', '/\\elsewhere.test/form', '.elsewhere.test/form', '/\t/elsewhere.test/form'])(
    'reads nothing from an address that could lead to another server: %j',
    async object => {
      await prepared(['forms'])
      answers = () => events({ uuid: 'e1', category: 'forms', object })
      await expect(page.offlineSyncService.sync(false)).rejects.toThrow('Still missing on this device')
      // Requests to the log itself begin with "forms?". Anything else would mean that the object's
      // address had been followed.
      expect(asked().filter(path => !path?.startsWith('forms?'))).toEqual([])
    },
  )

  it('does not lose its place to an event without an identifier', async () => {
    await prepared(['forms'])
    // The second event has nothing that could serve as a place. Storing it would erase e1 and send
    // the device back to the first event.
    answers = () => events({ uuid: 'e1', category: 'news', object: '/news' }, { category: 'news', object: '/news' })
    await expect(page.offlineSyncService.sync(false)).rejects.toThrow(
      'Can not override last read event for category - forms',
    )
    expect((await device.store.getMarker('forms'))?.lastReadEventUuid).toBe('e1')
  })
})
