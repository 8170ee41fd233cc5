// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { nativeObjects } from '../../../../sandbox/tablet/nativeObjects'
import { generateUuid } from '../../util/uuid'
import { AndroidDbService } from './androidDbService'
import { memoryDatabases } from './core/memoryDatabases'
import { memoryStoreWorker } from './memoryStoreWorker'
import { OfflineDbService } from './offlineDbService'
import { OfflineSearchDbService } from './offlineSearchDbService'
import { type StoreUnderTest, storeCases } from './testCases'

const entries: Record<string, unknown> = { initialSyncStatus: { Zanvik: { synced: 'complete' } } }
const page = {
  offlineService: { getItem: <T>(key: string) => (entries[key] ?? null) as T | null },
  constants: { visitUrl: '/visit' },
  eventLogService: { getDataForUrl: () => Promise.reject(new Error('No network')) },
}

const faces: Readonly<Record<string, () => Promise<StoreUnderTest>>> = {
  offlineDbService: async () => {
    const storeWorker = await memoryStoreWorker()
    const search = new OfflineSearchDbService({ storeWorker })
    return Object.assign(new OfflineDbService({ ...page, storeWorker, offlineSearchDbService: search }), { search: search.search.bind(search) })
  },
  androidDbService: async () => {
    const shell = nativeObjects(await memoryDatabases())
    const search: StoreUnderTest['search'] = async parameters => JSON.parse(shell.AndroidOfflineService.search(JSON.stringify(parameters)))
    return Object.assign(new AndroidDbService({ ...page, ...shell }), { search })
  },
}

describe.each(Object.entries(faces))('%s', (_, open) => {
  it.each(Object.entries(storeCases))('%s', async (_, check) => {
    const store = await open()
    const database = await store.initSchema(generateUuid())
    store.init(database)
    await check(store, expect, database)
  })
})
