import type { Registrations } from '../page/createPage'
import { NetworkStatusService } from './networkStatusService'
import { OfflineService } from './offlineService'

/** What every page knows of the device it runs on. */
export interface PlatformServices {
  readonly networkStatusService: NetworkStatusService
  readonly offlineService: OfflineService
}

export const platformServices = {
  networkStatusService: NetworkStatusService,
  offlineService: OfflineService,
} satisfies Registrations
