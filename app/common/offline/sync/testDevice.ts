import { asFunction, asValue } from 'awilix'
import { type AxiosAdapter, AxiosError, type InternalAxiosRequestConfig } from 'axios'
import Dexie from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { createPage } from '../../page/createPage'
import { Http } from '../../page/http'
import { type PageServices, pageServices } from '../../page/services'
import type { KeyValueStorage } from '../../page/storage'
import type { NamedRecord } from '../../records/common'
import { type PlatformServices, platformServices } from '../platformServices'
import { memoryDatabases } from '../store/core/memoryDatabases'
import { storeOperations } from '../store/core/operations'
import type { LocalStore } from '../store/localStore'
import { type SyncServices, syncServices } from './syncServices'

/** A server in the same process. It may end the connection instead of answering. */
export type Server = (request: Request, environment: { incoming: { socket: { destroy(): void } } }) => Response | Promise<Response>
export type DevicePage = PageServices & PlatformServices & SyncServices & { readonly offlineDbService: LocalStore }

const ORIGIN = 'http://clinic.test'
export const DATABASE = 'Zanvik'

/** Carries the requests of a page to a server in the same process. */
function connect(server: Server, cookie: () => string): AxiosAdapter {
  return async (config: InternalAxiosRequestConfig) => {
    const headers = new Headers(config.headers.toJSON() as Record<string, string>)
    if (config.withCredentials) headers.set('Cookie', cookie())
    const request = new Request(new URL(config.url ?? '', ORIGIN), { method: config.method?.toUpperCase(), headers, body: config.data })
    let isCut = false
    const socket = {
      destroy: () => {
        isCut = true
      },
    }
    const answer = await server(request, { incoming: { socket } })
    if (isCut) throw new AxiosError('Network Error', AxiosError.ERR_NETWORK, config)
    const response = { data: await answer.text(), status: answer.status, statusText: '', headers: Object.fromEntries(answer.headers), config }
    if (!answer.ok) throw new AxiosError('Refused', AxiosError.ERR_BAD_RESPONSE, config, undefined, response)
    return response
  }
}

/** A device for tests. Its store, its queue and its entries outlive its pages; only the server is somebody else's. */
export class TestDevice {
  time = new Date('2026-12-26T10:00:00Z')
  cookie = ''
  private readonly entries = new Map<string, string>()

  private constructor(
    readonly store: LocalStore,
    private readonly server: Server,
  ) {}

  static async make(server: Server): Promise<TestDevice> {
    const operations = storeOperations(await memoryDatabases())
    Dexie.dependencies = { indexedDB: new IDBFactory(), IDBKeyRange }
    Object.assign(globalThis, { window: { location: { href: `${ORIGIN}/home/` } } })
    const calls = Object.entries(operations).map(([name, operation]) => {
      const call = operation as (...args: readonly unknown[]) => unknown
      return [name, async (...args: readonly unknown[]) => structuredClone(call(...structuredClone(args)))]
    })
    const store = { ...Object.fromEntries(calls), getDbNames: () => [DATABASE], getCurrentDbName: () => DATABASE } as unknown as LocalStore
    store.init(await store.initSchema(DATABASE))
    return new TestDevice(store, server)
  }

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
    const entries = {
      LoginInformation: { username, currentLocation },
      userData: { results: [{ username }] },
      providerData: { results: [{ uuid: providerUuid }] },
    }
    for (const [key, value] of Object.entries(entries)) this.storage.setItem(key, JSON.stringify(value))
  }

  openPage(): DevicePage {
    const { services } = createPage<DevicePage>(pageServices, platformServices, syncServices, {
      $zanvikCookieStore: asValue({ get: () => 'chrome-app' }),
      appInfoStrategy: asValue({ getVersion: () => '0.89' }),
      clock: asValue({ now: () => this.time }),
      dbNameService: asValue({ getDbName: async () => DATABASE }),
      http: asFunction(
        (page: DevicePage) =>
          new Http(
            page,
            connect(this.server, () => this.cookie),
          ),
      ).singleton(),
      offlineDbService: asValue(this.store),
      offlineLoggingService: asValue({ log: this.store.insertLog }),
      storage: asValue(this.storage),
    })
    return services
  }
}
