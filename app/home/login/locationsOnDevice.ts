import { InitialSyncStatus } from '../../common/offline/initialSyncStatus'
import type { LoginLocation } from '../../common/records/metadata'
import type { LoginInformation } from '../../common/records/user'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import type { HomeServices } from '../homeServices'

type Services = Pick<HomeServices, 'constants' | 'dbNameService' | 'offlineDbInitialization' | 'offlineService'>

/** Those of the locations whose first download this user's database has had: only they work without the server. */
export async function locationsOnDevice(
  services: Services,
  username: string,
  locations: readonly LoginLocation[],
): Promise<readonly LoginLocation[]> {
  try {
    await services.offlineDbInitialization()
    const found: LoginLocation[] = []
    for (const location of locations) {
      const dbName = await services.dbNameService.getDbNameAt(username, location)
      if (new InitialSyncStatus(services, dbName, location.uuid).isComplete) found.push(location)
    }
    return found
  } catch (failure) {
    // The setup page meets the same failure, tells it, and knows the way out.
    diagnosticLog('The locations of this device could not be told', failure)
    return locations
  }
}

/**
 * Where this device has logged in last, if that has left the hospital's list since. All its records are still here, and
 * a new location can't be set up without the server.
 */
export async function formerLocations(
  services: Services,
  username: string,
  locations: readonly LoginLocation[],
): Promise<readonly LoginLocation[]> {
  const { constants, offlineService } = services
  const last = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation
  if (!last || locations.some(({ uuid }) => uuid === last.uuid)) return []
  return locationsOnDevice(services, username, [last])
}
