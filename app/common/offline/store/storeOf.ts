import type { LocalStore } from './localStore'

/** What shared code needs to reach the store of the platform it runs on. */
export interface StoreChoice {
  readonly offlineService: { isAndroidApp(): boolean }
  readonly offlineDbService: LocalStore
  readonly androidDbService: LocalStore
}

export const storeOf = (services: StoreChoice): LocalStore =>
  services.offlineService.isAndroidApp() ? services.androidDbService : services.offlineDbService
