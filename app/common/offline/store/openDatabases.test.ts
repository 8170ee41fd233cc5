// @vitest-environment node
import { asValue } from 'awilix'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { memoryStoreWorker } from '../../../../tests/device/memoryStoreWorker'
import { createPage } from '../../page/createPage'
import { type PageServices, pageServices } from '../../page/services'
import { buildConstants } from '../../util/constants/constants'
import { type PlatformServices, platformServices } from '../platformServices'
import { type StoreServices, storeServices } from './storeServices'

const MISSING = 'dbNameCondition.json is not present in config'
const showMessage = vi.fn()
let page: PageServices & PlatformServices & StoreServices

beforeEach(async () => {
  // Entries and store are made anew for each test, so no database name, rule or cached answer
  // passes from one test to the next.
  const entries = new Map<string, string>()
  const storage = {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, text: string) => void entries.set(key, text),
  }
  const fakes = {
    $zanvikCookieStore: { get: () => 'chrome-app' },
    constants: buildConstants(storage),
    messagingService: { showMessage },
    storage,
  }
  // The container is to hand these out as they are, not to build them, so each is wrapped as a
  // value.
  const values = Object.fromEntries(
    Object.entries({ ...fakes, storeWorker: await memoryStoreWorker() }).map(([name, value]) => [name, asValue(value)]),
  )
  page = createPage<typeof page>(pageServices, platformServices, storeServices, values).services
})

/**
 * Both entries are needed: lastLogin takes the user from the first and the place from the second,
 * and throws when only the place is there. The display name serves as uuid too, so another name
 * here is another location and not a renamed one.
 */
function logIn(username: string, display: string): void {
  page.offlineService.setItem('userData', { results: [{ username }] })
  page.offlineService.setItem('LoginInformation', { username, currentLocation: { uuid: display, display } })
}
const storeRule = (text: string) =>
  page.offlineDbService.insertConfig('dbNameCondition', { 'dbNameCondition.js': text }, null)
const names = () => [page.offlineDbService.getDbNames(), page.offlineDbService.getCurrentDbName()]

it('opens only the shared database before the first login', async () => {
  expect(await page.offlineDbInitialization()).toBe('metaData')
  // The two entries are written only once a login has given a name, so opening the shared database
  // leaves them unset.
  expect(names()).toEqual([null, null])
  await expect(page.offlineDbService.getAllLogs()).rejects.toThrow('No patient database is open')
})

it('opens one patient database while several login locations are not allowed, whatever rule there is', async () => {
  // getDbName answers with the default before it reads any rule, so "other" must not turn up.
  await storeRule('Zanvik.Common.Offline.dbNameCondition.get = () => "other"')
  logIn('nurse', 'OPD')
  // The second round would show a name that is listed twice; the list is rebuilt through a Set and
  // stays at one entry.
  for (const _ of [1, 2]) expect(await page.offlineDbInitialization()).toBe('Zanvik')
  expect(names()).toEqual([['Zanvik'], 'Zanvik'])
})

describe('with several login locations', () => {
  beforeEach(() => page.offlineService.setItem('allowMultipleLoginLocation', true))

  it('follows the last login by the rule of the implementation', async () => {
    await storeRule('Zanvik.Common.Offline.dbNameCondition.get = (user, location) => location + " " + user')
    logIn('nurse', 'OPD')
    expect(await page.offlineDbInitialization()).toBe('OPD nurse_db')
    // The marker is only in the first database. That it is not found after the second login shows
    // that the reads have moved as well.
    await page.offlineDbService.insertMarker('patient', 'of OPD', null)
    logIn('nurse', 'Ward 7')
    expect(await page.offlineDbInitialization()).toBe('Ward 7 nurse_db')
    expect(await page.offlineDbService.getMarker('patient')).toBeUndefined()
    expect(names()).toEqual([['OPD nurse_db', 'Ward 7 nurse_db'], 'Ward 7 nurse_db'])
  })

  it('runs the rule again only when it has changed, or the login', async () => {
    // Only applyRule waits for ready, so its calls count the runs of the rule.
    const ready = vi.spyOn(page.scripts, 'ready')
    await storeRule('Zanvik.Common.Offline.dbNameCondition.get = user => user')
    const given = [
      await page.dbNameService.getDbName('nurse', 'OPD'),
      await page.dbNameService.getDbName('nurse', 'OPD'),
    ]
    expect(ready).toHaveBeenCalledOnce()
    given.push(await page.dbNameService.getDbName('doctor', 'OPD'))
    // The text of the rule is part of the cached question. The same user and place with a new text
    // therefore miss the cache, and "doctor_db" becomes "OPD_db".
    await storeRule('Zanvik.Common.Offline.dbNameCondition.get = (user, location) => location')
    given.push(await page.dbNameService.getDbName('doctor', 'OPD'))
    expect(given).toEqual(['nurse_db', 'nurse_db', 'doctor_db', 'OPD_db'])
  })

  it('tells that the rule is missing', async () => {
    logIn('nurse', 'OPD')
    // The rejection is the bare text and not an Error, hence toBe and not toThrow.
    await expect(page.offlineDbInitialization()).rejects.toBe(MISSING)
    expect(showMessage).toHaveBeenCalledWith('error', MISSING)
  })

  it.each([
    ['fails', 'throw new Error("No such place")', 'No such place'],
    ['gives no name', 'return 7', 'gave no name'],
  ])('opens nothing when the rule %s', async (_, body, reason) => {
    await storeRule(`Zanvik.Common.Offline.dbNameCondition.get = () => { ${body} }`)
    logIn('nurse', 'OPD')
    // getDbNameAt passes over a broken rule while it tries the known names, but its last call, for
    // the present name, lets the failure out. The pattern wants the reason first and the file's
    // name at the end.
    await expect(page.offlineDbInitialization()).rejects.toThrow(new RegExp(`${reason}.*dbNameCondition.js$`))
    expect(names()).toEqual([null, null])
  })
})
