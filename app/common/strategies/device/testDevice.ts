import { asValue } from 'awilix'
import Dexie from 'dexie'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { testDevice } from '../../../../sandbox/server/testDevice'
import { nativeObjects } from '../../../../sandbox/tablet/nativeObjects'
import { memoryDatabases } from '../../offline/store/core/memoryDatabases'
import { memoryStoreWorker } from '../../offline/store/memoryStoreWorker'
import { storeOf } from '../../offline/store/storeOf'
import { type StoreServices, storeServices } from '../../offline/store/storeServices'
import { type SyncServices, syncServices } from '../../offline/sync/syncServices'
import type { Registrations } from '../../page/createPage'
import type { DomainServices } from '../domainServices'
import { deviceStrategies } from '.'
import type { PatientServiceStrategy } from './patientServiceStrategy'

type OwnServices = DomainServices &
  StoreServices &
  SyncServices & { readonly patientServiceStrategy: PatientServiceStrategy }

export const platforms = ['android', 'chrome-app'] as const
export const NOW = new Date(2026, 11, 26, 10)
export const DATABASE = 'OPD_db'

const values = (services: object): Registrations =>
  Object.fromEntries(Object.entries(services).map(([name, service]) => [name, asValue(service)]))

/**
 * For tests: a page of the app on a new tablet, or in a new browser, with its store open and a hospital's server in the
 * same process.
 */
export async function aDevice(platform: (typeof platforms)[number], ownServices: object = {}) {
  Dexie.dependencies = { indexedDB: new IDBFactory(), IDBKeyRange }
  const clock = { now: () => NOW }
  const platformParts = {
    ...nativeObjects(await memoryDatabases(), clock.now),
    storeWorker: await memoryStoreWorker(clock.now),
  }
  const device = testDevice(
    storeServices,
    syncServices,
    deviceStrategies,
    values({ clock, ...platformParts, ...ownServices }),
  )
  const services = device.openPage() as ReturnType<typeof device.openPage> & OwnServices
  const { offlineService } = services
  offlineService.setAppPlatform(platform)
  offlineService.setItem('dbNames', [DATABASE])
  offlineService.setItem('currentDbName', DATABASE)
  const store = storeOf(services)
  for (const name of ['metaData', DATABASE]) store.init(await store.initSchema(name))
  return { services, store, ...device }
}

export type Device = Awaited<ReturnType<typeof aDevice>>
