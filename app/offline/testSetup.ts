import { asValue } from 'awilix'
import { vi } from 'vitest'
import { runtimeServices } from '../common/appFramework/runtimeServices'
import { memoryStoreWorker } from '../common/offline/store/memoryStoreWorker'
import { OfflineDbService } from '../common/offline/store/offlineDbService'
import { InitSyncInfo } from '../common/offline/sync/pull/initSyncInfo'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import type { SetupServices } from './setupServices'

export const LOGIN = '../home/index.html#/login'
export const LAUNCHER = '../home/index.html#/dashboard'

interface Setup {
  /** What the storage holds, as values. */
  readonly entries?: Readonly<Record<string, unknown>>
  /** Rows of the store: configuration modules and reference data. */
  readonly rows?: readonly string[]
  /** Steps that fail, with their reasons. */
  readonly failures?: Readonly<Record<string, unknown>>
  readonly parameters?: Readonly<Record<string, unknown>>
}

/** A setup page whose downloads only note that they were asked for. `calls` also tells where the page went. */
export async function setupPage({ entries = {}, rows = [], failures = {}, parameters = {} }: Setup) {
  localStorage.clear()
  for (const [key, value] of Object.entries(entries)) localStorage.setItem(key, JSON.stringify(value))
  const calls: string[] = []
  const step =
    (name: string) =>
    async (...details: readonly unknown[]) => {
      calls.push([name, ...details].join(' '))
      if (name in failures) throw failures[name]
      return { data: false }
    }
  const { services } = createPage<SetupServices>(pageServices, runtimeServices, {
    dbNameService: asValue({ getDbName: async () => 'Zanvik' }),
    navigation: asValue({
      parameters,
      current: '',
      go: async (state: string) => void calls.push(`state ${state}`),
      openPage: (address: string) => calls.push(address),
    }),
    offlineDbService: OfflineDbService,
    storeWorker: asValue(await memoryStoreWorker()),
    initSyncInfo: InitSyncInfo,
    http: asValue({ get: step('ask') }),
    offlineConfigInitialization: asValue(step('configuration')),
    offlineDbInitialization: asValue(step('databases')),
    offlineLocationInitialization: asValue(step('markers')),
    offlinePull: asValue(step('download')),
    offlineReferenceDataInitialization: asValue(step('reference data')),
  })
  services.offlineService.setAppPlatform('chrome-app')
  const store = services.offlineDbService
  await store.initSchema('metaData')
  for (const row of rows)
    await Promise.all([store.insertConfig(row, {}, null), store.insertReferenceData(row, {}, null)])
  const text = () => services.messagingService.messages.error.map(message => message.value)
  const ends = (last: string) =>
    vi.waitFor(() => calls.at(-1) === last || Promise.reject(new Error(`${last} did not come: ${calls}`)))
  return { services, calls, text, ends }
}
