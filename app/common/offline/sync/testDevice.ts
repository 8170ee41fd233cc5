/*
 * Builds a device out of in-memory databases, a map for the browser's storage and an adapter to a
 * given server, and opens any number of pages on it. `make` prepares what lasts and each page gets
 * the same registrations, so what one page stores the next one finds. `make` also sets Dexie's
 * dependencies and `window`, which are global: devices in one process share them, and the latest
 * one made replaces them.
 */
import { asFunction, asValue } from 'awilix'
import Dexie from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { adapterTo, type NearServer } from '../../../../sandbox/server/adapter'
import { nativeObjects } from '../../../../sandbox/tablet/nativeObjects'
import type { KeyValueStorage } from '../../page/browser/storage'
import { createPage, type Registrations } from '../../page/createPage'
import { Http } from '../../page/http/http'
import { type PageServices, pageServices } from '../../page/services'
import type { NamedRecord } from '../../records/common'
import { type PlatformServices, platformServices } from '../platformServices'
import { memoryDatabases } from '../store/core/memoryDatabases'
import type { LocalStore } from '../store/localStore'
import { memoryStoreWorker } from '../store/memoryStoreWorker'
import { storeOf } from '../store/storeOf'
import { type StoreServices, storeServices } from '../store/storeServices'
import { type SyncServices, syncServices } from './syncServices'

export type DevicePage = PageServices & PlatformServices & StoreServices & SyncServices

export const platforms = ['chrome-app', 'android'] as const
export const DATABASE = 'Zanvik'

/**
 * Wraps finished objects, which the container then hands out as they are. Only own enumerable
 * properties are taken.
 */
const asValues = (services: object): Registrations =>
  Object.fromEntries(Object.entries(services).map(([name, service]) => [name, asValue(service)]))

/**
 * A device for tests, without a screen. Its store, its queue and its entries outlive its pages; only the server is
 * somebody else's.
 */
export class TestDevice {
  /**
   * Pages read this at each call of their clock, so setting it moves the time of pages that are
   * already open too.
   */
  time = new Date('2026-12-26T10:00:00Z')
  private readonly entries = new Map<string, string>()

  private constructor(private readonly registrations: Registrations) {}

  static async make(server: NearServer, platform: (typeof platforms)[number] = 'chrome-app'): Promise<TestDevice> {
    const own = {
      ...nativeObjects(await memoryDatabases()),
      storeWorker: await memoryStoreWorker(),
      $zanvikCookieStore: { get: () => platform },
      appInfoStrategy: { getVersion: () => '0.89' },
    }
    const adapter = adapterTo(server)
    // A new factory means that Dexie starts without any databases. It has to be in place before a
    // Dexie database is constructed, since that is when Dexie picks up its defaults.
    Dexie.dependencies = { indexedDB: new IDBFactory(), IDBKeyRange }
    // Not before the store has started, which would take this for a browser.
    Object.assign(globalThis, { window: { location: { href: 'http://clinic.test/home/' } } })
    const device = new TestDevice({
      ...asValues(own),
      http: asFunction((page: DevicePage) => new Http(page, adapter)).singleton(),
    })
    // Values are kept as JSON text, so the name below is stored with its quotes, as "Zanvik", and
    // this list as ["Zanvik"].
    device.storage.setItem('dbNames', JSON.stringify([DATABASE]))
    device.storage.setItem('currentDbName', JSON.stringify(DATABASE))
    await device.store.initSchema(DATABASE)
    return device
  }

  /**
   * Each read opens another page and returns that page's store; the data is shared through the one
   * store worker.
   */
  get store(): LocalStore {
    return storeOf(this.openPage())
  }

  /**
   * Each read gives a new object over the same map. An absent key yields null, as in a browser,
   * while an empty text stays an empty text.
   */
  get storage(): KeyValueStorage {
    const { entries } = this
    return {
      getItem: key => entries.get(key) ?? null,
      setItem: (key, value) => void entries.set(key, value),
      removeItem: key => void entries.delete(key),
      clear: () => entries.clear(),
    }
  }

  /** Leaves what a login leaves. */
  logIn(username: string, providerUuid: string, currentLocation: NamedRecord): void {
    // Only fills the storage and asks the server nothing; `openSession` does that part.
    const entries = {
      LoginInformation: { username, currentLocation },
      userData: { results: [{ username }] },
      providerData: { results: [{ uuid: providerUuid }] },
    }
    for (const [key, value] of Object.entries(entries)) this.storage.setItem(key, JSON.stringify(value))
  }

  /** The server knows the device's requests as this person's from now on. */
  async openSession(username: string, password: string): Promise<void> {
    // `btoa` throws for characters beyond Latin-1, so such a name or password fails before a
    // request is made.
    const { constants, http } = this.openPage()
    await http.get(`${constants.RESTWS_V1}/session`, {
      headers: { Authorization: `Basic ${btoa(`${username}:${password}`)}` },
    })
  }

  openPage(): DevicePage {
    // The store is looked up only when something is logged. Reading `this.store` right here would
    // open a page, which would open another, without end.
    const log: LocalStore['insertLog'] = (...row) => this.store.insertLog(...row)
    const kept = { clock: { now: () => this.time }, storage: this.storage, offlineLoggingService: { log } }
    const { services } = createPage<DevicePage>(
      pageServices,
      platformServices,
      storeServices,
      syncServices,
      this.registrations,
      asValues(kept),
    )
    storeOf(services).init(DATABASE)
    return services
  }
}
