/*
 * Registers the local store in its browser and tablet forms, together with the objects that the
 * tablet's shell puts on `window`. The tablet's store is always registered, while the browser's
 * three services are added only off the device, and `storeOf` chooses between the two stores when
 * a call is made.
 */
import { asFunction } from 'awilix'
import type { Registrations } from '../../page/createPage'
import { platform } from '../../util/platform'
import { OfflineDbService } from './browser/offlineDbService'
import { OfflineSearchDbService } from './browser/offlineSearchDbService'
import { StoreWorker } from './browser/storeWorker'
import { DbNameService } from './dbNameService'
import type { Database, LocalStore } from './localStore'
import { offlineDbInitialization } from './offlineDbInitialization'
import { AndroidDbService } from './tablet/androidDbService'
import type { NativeObjects } from './tablet/nativeObjects'

/** The device's store in both its forms, of which each platform uses one: see `storeOf`. */
export interface StoreServices extends NativeObjects {
  readonly androidDbService: LocalStore & Pick<AndroidDbService, 'search'>
  readonly dbNameService: DbNameService
  readonly offlineDbInitialization: () => Promise<Database | undefined>
  readonly offlineDbService: LocalStore
  readonly offlineSearchDbService: Pick<OfflineSearchDbService, 'search' | 'rehearse'>
  readonly storeWorker: Pick<StoreWorker, 'call'>
}

/**
 * Looks the object up on `window` when the container resolves it, not when this module loads. In a
 * browser without the shell the result is just undefined.
 */
const native = (name: keyof NativeObjects) => asFunction(() => (window as unknown as NativeObjects)[name])

/** The tablet's build is without it. */
const browserStore = {
  offlineDbService: OfflineDbService,
  offlineSearchDbService: OfflineSearchDbService,
  storeWorker: StoreWorker,
}

/**
 * Spreading `false` adds no entries, which is how the browser services drop out on the device.
 * `satisfies` checks the entries but keeps their own types.
 */
export const storeServices = {
  ...(platform !== 'device' && browserStore),
  androidDbService: AndroidDbService,
  dbNameService: DbNameService,
  offlineDbInitialization: asFunction(offlineDbInitialization).singleton(),
  AndroidOfflineService: native('AndroidOfflineService'),
  AndroidConfigDbService: native('AndroidConfigDbService'),
  AndroidConceptDbService: native('AndroidConceptDbService'),
  AndroidLocationDbService: native('AndroidLocationDbService'),
  AndroidFormDbService: native('AndroidFormDbService'),
  AppUpdateService: native('AppUpdateService'),
} satisfies Registrations
