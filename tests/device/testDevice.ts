/**
 * What every test of a service or controller starts from. Only the server, the clock and the tablet's shell are
 * stand-ins.
 */
import { asFunction, asValue } from 'awilix'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { vi } from 'vitest'
import { type RuntimeServices, runtimeServices } from '../../app/common/appFramework/runtimeServices'
import { InitialSyncStatus } from '../../app/common/offline/initialSyncStatus'
import { memoryDatabases } from '../../app/common/offline/store/core/memoryDatabases'
import type { LocalStore } from '../../app/common/offline/store/localStore'
import { storeOf } from '../../app/common/offline/store/storeOf'
import { type StoreServices, storeServices } from '../../app/common/offline/store/storeServices'
import { type SyncServices, syncServices } from '../../app/common/offline/sync/syncServices'
import { createPage, type Registrations } from '../../app/common/page/createPage'
import { Http } from '../../app/common/page/http/http'
import { reportHttpFailures } from '../../app/common/page/http/httpErrors'
import { type PageServices, pageServices } from '../../app/common/page/services'
import type { LoginLocation } from '../../app/common/records/metadata'
import type { SyncResult } from '../../app/common/records/sync'
import type { LoginInformation } from '../../app/common/records/user'
import { deviceStrategies } from '../../app/common/strategies/device'
import type { PatientServiceStrategy } from '../../app/common/strategies/device/patients/patientServiceStrategy'
import type { DomainServices } from '../../app/common/strategies/domainServices'
import { serverStrategies } from '../../app/common/strategies/server'
import type { SharedServices } from '../../app/common/strategies/shared'
import { type UiHelperServices, uiHelperServices } from '../../app/common/uiHelper/uiHelperServices'
import { clock } from '../../app/common/util/dates/clock'
import { createServer, type SandboxServer } from '../../sandbox/server'
import { adapterTo, type NearServer } from '../../sandbox/server/adapter'
import { clock as serverClock } from '../../sandbox/server/hospital/dates'
import { locationNamed } from '../../sandbox/server/hospital/locations'
import { nativeObjects } from '../../sandbox/tablet/nativeObjects'
import { memoryStoreWorker } from './memoryStoreWorker'
import { NotedNavigation } from './notedNavigation'

/** The two faces of the store. */
export const platforms = ['chrome-app', 'android'] as const
export type TestPlatform = (typeof platforms)[number] | 'online'

/** The patient database of a hospital that has only one. */
export const DATABASE = 'Zanvik'

/** A page of the online client has no store and no synchronisation, whatever this type says. */
export type DevicePage = PageServices &
  RuntimeServices &
  UiHelperServices &
  StoreServices &
  SyncServices &
  DomainServices &
  SharedServices & { readonly navigation: NotedNavigation; readonly patientServiceStrategy: PatientServiceStrategy }

interface DeviceOptions {
  readonly platform?: TestPlatform
  /** By default a hospital of its own, with three patients. */
  readonly server?: SandboxServer
  /** Stands between the device and its server, or in the server's place. */
  readonly network?: NearServer['app']
  /** What each of its pages has beside, or in place of, the shared services. */
  readonly services?: readonly Registrations[]
  /** Where the device's clock stands still; by default it runs with the server's. */
  readonly time?: Date
  /** False for an app that has never been opened, and knows neither its platform nor a database. */
  readonly isInstalled?: boolean
  /**
   * Whether its pages synchronise from time to time and watch the network, as those of people do. Whoever asks for that
   * must stop it: a page that outlives its test would send what the next device has to send.
   */
  readonly hasTimers?: boolean
}

export const asValues = (services: object): Registrations =>
  Object.fromEntries(Object.entries(services).map(([name, service]) => [name, asValue(service)]))

function forgetEverything(): void {
  localStorage.clear()
  sessionStorage.clear()
  for (const cookie of document.cookie.split('; ')) {
    // biome-ignore lint/suspicious/noDocumentCookie: clears whatever is there.
    document.cookie = `${cookie.split('=')[0]}=; path=/; max-age=0`
  }
  Object.assign(globalThis, { indexedDB: new IDBFactory(), IDBKeyRange })
}

async function platformParts(platform: TestPlatform): Promise<Registrations[]> {
  if (platform === 'online') return [serverStrategies]
  const own = { ...nativeObjects(await memoryDatabases()), storeWorker: await memoryStoreWorker() }
  return [storeServices, syncServices, deviceStrategies, asValues(own)]
}

/**
 * Its store, queue, entries and cookies outlive its pages. A test has one device at a time: the next takes its place.
 */
export class TestDevice {
  constructor(
    readonly platform: TestPlatform,
    readonly server: SandboxServer,
    private readonly registrations: readonly Registrations[],
    private readonly hasTimers: boolean,
  ) {}

  get time(): Date {
    return clock.now()
  }

  /** The server's clock goes with it. */
  set time(moment: Date) {
    for (const each of [clock, serverClock]) vi.spyOn(each, 'now').mockImplementation(() => new Date(moment))
  }

  /** The store, at the patient database of the last login. */
  get store(): LocalStore {
    return storeOf(this.openPage())
  }

  /** A page as it is loaded afresh, before any of its states has asked for something. */
  openPage<Own extends object = object>(...own: readonly Registrations[]): DevicePage & Own {
    const { services } = createPage<DevicePage & Own>(...this.registrations, ...own)
    const database = services.offlineService.getItem<string>('currentDbName')
    if (this.platform === 'online') services.offlineService.isOfflineApp = () => false
    else if (database) storeOf(services).init(database)
    reportHttpFailures(services)
    if (!this.hasTimers) this.silence(services)
    return services
  }

  /** What the login screen does. Answers the page where it was done. */
  async logIn(username: string, password = this.passwordOf(username), place: LoginLocation | string = 'OPD') {
    const page = this.openPage()
    const { sessionService } = page
    const currentLocation = typeof place === 'string' ? locationNamed(place) : place
    if (!currentLocation) throw new Error(`The hospital has no place called ${place}`)
    await sessionService.loginUser(username, password, currentLocation)
    await sessionService.loadCredentials()
    sessionService.rememberLogin(username, password, currentLocation)
    return page
  }

  /** Logs somebody in and, on a device, downloads all that the first synchronisation brings. */
  async setUp(username = 'doctor', place = 'OPD'): Promise<this> {
    const page = await this.logIn(username, undefined, place)
    if (this.platform !== 'online') {
      await page.offlineReferenceDataInitialization(false)
      await page.offlineReferenceDataInitialization(true)
      await page.offlineLocationInitialization()
      await page.offlineConfigInitialization()
      await page.offlinePull(true)
      await page.offlinePull()
      const { currentLocation } = page.offlineService.getItem<LoginInformation>(page.constants.LoginInformation) ?? {}
      await page.offlineDbInitialization()
      const name = String(page.offlineService.getItem('currentDbName'))
      new InitialSyncStatus(page, name, currentLocation?.uuid).record('complete')
    }
    this.server.journal.clear()
    return this
  }

  /** Sends what waits, then fetches what is new. Answers how the sending ended. */
  async synchronise(): Promise<SyncResult> {
    const page = this.openPage()
    const result = await page.offlinePush()
    if (result !== 'offline') await page.offlinePull()
    return result
  }

  /** No request is answered, until the function that this answers is called. */
  loseServer(): () => void {
    return this.server.faults.add({ request: '*', cut: true })
  }

  private silence(page: DevicePage): void {
    vi.spyOn(page.offlineStatusService, 'setOfflineOptions').mockReturnValue()
    if (this.platform !== 'online') vi.spyOn(page.syncWatch, 'keepSynchronised').mockReturnValue()
  }

  private passwordOf(username: string): string {
    return this.server.hospital.accounts.find(account => account.username === username)?.password ?? ''
  }
}

async function install(device: TestDevice): Promise<void> {
  const page = device.openPage()
  const { constants, offlineService } = page
  offlineService.setAppPlatform(device.platform)
  for (const name of [constants.vellicoMetaDataDb, DATABASE]) await storeOf(page).initSchema(name)
  offlineService.setItem('dbNames', [DATABASE])
  offlineService.setItem('currentDbName', DATABASE)
}

/** A device on which nobody has logged in yet, with an empty store. `setUp` makes it ready for work. */
export async function aDevice(options: DeviceOptions = {}): Promise<TestDevice> {
  const { platform = 'chrome-app', server = createServer({ patients: 3 }), services = [], isInstalled = true } = options
  forgetEverything()
  const adapter = adapterTo({ app: options.network ?? server.app })
  const registrations = [
    pageServices,
    runtimeServices,
    uiHelperServices,
    ...(await platformParts(platform)),
    { http: asFunction((page: DevicePage) => new Http(page, adapter)).singleton(), navigation: NotedNavigation },
    ...services,
  ]
  const device = new TestDevice(platform, server, registrations, options.hasTimers ?? false)
  if (options.time) device.time = options.time
  if (isInstalled && platform !== 'online') await install(device)
  return device
}
