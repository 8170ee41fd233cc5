import { InitialSyncStatus } from '../../common/offline/initialSyncStatus'
import type { LoginLocation } from '../../common/records/metadata'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import type { HomeServices } from '../homeServices'
import { CLINICAL_PAGE, LAUNCHER, SCHEDULER } from '../pages'

type Services = Pick<HomeServices, 'constants' | 'offlineDbInitialization' | 'offlineService'>

async function isSetUp(services: Services, { uuid }: LoginLocation): Promise<boolean> {
  if (services.offlineService.getItem('eventLogCategories') === null) return false
  try {
    await services.offlineDbInitialization()
    const dbName = services.offlineService.getItem<string>('currentDbName')
    return dbName !== null && new InitialSyncStatus(services, dbName, uuid).isComplete
  } catch (failure) {
    // The setup page meets the same failure, tells it, and knows the way out.
    diagnosticLog('The patient database could not be opened', failure)
    return false
  }
}

/**
 * Where the first download is complete the setup page would only lead on to the launcher, and take seconds for it every
 * morning.
 */
export async function pageAfterLogin(services: Services, location: LoginLocation): Promise<string> {
  if (!services.offlineService.isOfflineApp()) return CLINICAL_PAGE
  return (await isSetUp(services, location)) ? LAUNCHER : SCHEDULER
}
