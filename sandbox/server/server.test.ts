// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { buildConstants } from '../../app/common/util/constants/constants'
import { locationNamed } from './hospital/locations'
import { createServer, type SandboxServer } from './index'

const V1 = '/openmrs/ws/rest/v1'
/**
 * Both are set anew before each test, so read them inside a test or helper and not while the tests
 * are being defined.
 */
let server: SandboxServer
let address: string

// A server of its own for each test keeps sessions, faults and counted tries from leaking into the
// next one. The small population keeps the start short.
beforeEach(async () => {
  server = createServer({ patients: 20 })
  address = await server.listen()
})
afterEach(() => server.close())

/**
 * The extra query is appended to one that already has a parameter, so it must begin with "&".
 */
const logIn = (credentials: string, query = '') =>
  fetch(`${address}${V1}/session?v=custom:(uuid)${query}`, {
    headers: { Authorization: `Basic ${Buffer.from(credentials).toString('base64')}` },
  })

describe('login', () => {
  it('opens a session for the right password, which ends with it', async () => {
    const answer = await logIn('nurse:Nurse123')
    expect(await answer.json()).toMatchObject({ authenticated: true })

    // Set-Cookie also carries attributes such as the path; the part before the first semicolon is
    // what a browser would send back.
    const headers = { Cookie: (answer.headers.get('Set-Cookie') ?? '').split(';')[0] ?? '' }
    const readUser = () => fetch(`${address}${V1}/user?username=nurse&v=custom:(username,person:(uuid))`, { headers })
    // toEqual allows no further fields, so this also checks that the answer is cut down to what
    // v=custom asks for.
    expect(await (await readUser()).json()).toEqual({
      results: [{ username: 'nurse', person: { uuid: expect.any(String) } }],
    })
    await fetch(`${address}${V1}/session`, { method: 'DELETE', headers })
    // The old cookie is still sent, so the refusal is the one for an expired session and not the
    // 401 for a missing login.
    expect((await readUser()).status).toBe(server.hospital.habits.refusesExpiredSessionWith)
  })

  it('asks some for a one-time password, and counts what they try', async () => {
    // The code is joined to the credentials, so it brings its own colon; an empty text means the
    // password alone.
    const statusOf = async (code: string, query = '') => (await logIn(`visitor:Visitor123${code}`, query)).status
    expect(await statusOf('')).toBe(204)
    // The calls run one after another, which the counting needs. The third wrong code is already
    // answered with 429, and after that even the right one is refused.
    expect([await statusOf(':1'), await statusOf(':2'), await statusOf(':3'), await statusOf(':123456')]).toEqual([
      401, 401, 429, 429,
    ])
    // Resending lifts the block, so the code refused a moment ago now logs in.
    expect(await statusOf('', '&resendOTP=true')).toBe(200)
    expect(await statusOf(':123456')).toBe(200)
    server.hospital.expireOneTimePasswords()
    // An expired code has a status of its own, 410, which tells it apart from a wrong one.
    expect(await statusOf(':123456')).toBe(410)
    // The third resend in a row is refused, so resends are limited as well as tries.
    expect([
      await statusOf('', '&resendOTP=true'),
      await statusOf('', '&resendOTP=true'),
      await statusOf('', '&resendOTP=true'),
    ]).toEqual([200, 200, 429])
  })
})

it('has all reference data that devices keep, and tells them when their copy is still right', async () => {
  // The maps are built from the app's own constants, so the test asks for the same paths as a
  // device. The stub answers any key with the same stored location.
  const { unAuthenticatedReferenceDataMap, authenticatedReferenceDataMap } = buildConstants({
    getItem: () => JSON.stringify({ currentLocation: locationNamed('OPD') }),
  })
  const ask = async (path: string, headers: Record<string, string> = {}) => {
    const answer = await fetch(address + path, { headers })
    return { status: answer.status, text: await answer.text(), tag: answer.headers.get('ETag') ?? '' }
  }
  const Cookie = server.signIn()
  // Paths of the first map are asked without a cookie, which also proves that they need no login.
  const paths = [
    ...Object.keys(unAuthenticatedReferenceDataMap).map(path => [path, {}] as const),
    ...Object.keys(authenticatedReferenceDataMap).map(path => [path, { Cookie }] as const),
  ]
  // Guards the loop below: with an empty or shortened map it would pass without checking much.
  // Adding a path to the constants means raising this number.
  expect(paths).toHaveLength(24)
  for (const [path, headers] of paths) {
    const first = await ask(path, headers)
    // An empty body or an empty result list counts as missing data, even with status 200. The path
    // is the message, so a failure names its route.
    expect([first.status, /^$|"results":\[\]/.test(first.text)], path).toEqual([200, false])
    // Sending the tag back must give 304, which shows that the answer is the same when it is built
    // a second time.
    expect((await ask(path, { ...headers, 'If-None-Match': first.tag })).status, path).toBe(304)
  }
})

it('answers 304 to who already has the configuration, packed with its override', async () => {
  const bundle = `${address}/zanvik_config/openmrs/apps/dbNameCondition/dbNameCondition.json`
  const first = await fetch(bundle)
  // The bundle holds one key, and its text must contain the call that the override brings in.
  expect(await first.json()).toEqual({ 'dbNameCondition.js': expect.stringContaining('dbNameCondition.get') })
  expect((await fetch(bundle, { headers: { 'If-None-Match': first.headers.get('ETag') ?? '' } })).status).toBe(304)
  // The slashes are encoded so that fetch does not resolve the dots itself; the path reaches the
  // server as written and must not lead out of the configuration.
  expect((await fetch(`${address}/zanvik_config/..%2f..%2fpackage.json`)).status).toBe(404)
})

describe('trouble on order', () => {
  // Writes to a user that does not exist, so the server's own answer is 404 whenever the work gets
  // done.
  const save = () =>
    fetch(`${address}${V1}/user/none`, { method: 'POST', body: '{"a":1}', headers: { Cookie: server.signIn() } })

  // The last value is the status the journal should hold for the cut request: none if it was cut
  // before the work, 404 if after.
  it.each([
    ['before', { request: 'POST *user*', cut: true, times: 1 }, undefined],
    ['after', { request: 'POST *user*', cut: true, times: 1, afterStoring: true }, 404],
  ])('cuts the connection %s the work is done, for as many requests as asked', async (_, fault, ownStatus) => {
    server.faults.add(fault)
    // A cut connection makes fetch reject, where an error status would not.
    await expect(save()).rejects.toThrow()
    // The fault was good for one request, so the second gets through.
    expect((await save()).status).toBe(404)
    // The journal holds both requests with their bodies, also the one whose sender never got an
    // answer.
    expect(server.journal.sentTo('/user/').map(({ body, status }) => [body, status])).toEqual([
      [{ a: 1 }, ownStatus],
      [{ a: 1 }, 404],
    ])
  })

  it('refuses and delays by order of another process', async () => {
    // Sets the fault over HTTP and not through server.faults, the way another process has to.
    await fetch(`${address}/sandbox/faults`, {
      method: 'POST',
      body: JSON.stringify({ request: '*location*', status: 503, delay: 30 }),
    })
    const begun = performance.now()
    expect((await fetch(`${address}${V1}/location`)).status).toBe(503)
    // Asks for a little less than the 30 milliseconds of delay, since timers and clock may differ
    // slightly.
    expect(performance.now() - begun).toBeGreaterThan(25)
    // Clears the faults, after which the same address answers normally again.
    await fetch(`${address}/sandbox/faults`, { method: 'DELETE' })
    expect((await fetch(`${address}${V1}/location`)).status).toBe(200)
  })
})
