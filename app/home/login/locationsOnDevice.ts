import { InitialSyncStatus } from '../../common/offline/initialSyncStatus'
import type { LoginLocation } from '../../common/records/metadata'
import type { LoginInformation } from '../../common/records/user'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import type { HomeServices } from '../homeServices'

type Services = Pick<HomeServices, 'constants' | 'dbNameService' | 'offlineDbInitialization' | 'offlineService'>

/**
 * The location as it was at the last login. The server may have given it another name since, and the database of that
 * name is yet to be downloaded.
 */
export function asAtLastLogin(
  { constants, offlineService }: Pick<Services, 'constants' | 'offlineService'>,
  location: LoginLocation,
): LoginLocation {
  const last = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation
  return last?.uuid === location.uuid ? last : location
}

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
      const dbName = await services.dbNameService.getDbName(username, asAtLastLogin(services, location).display)
      if (new InitialSyncStatus(services, dbName, location.uuid).isComplete) found.push(location)
    }
    return found
  } catch (failure) {
    // The setup page meets the same failure, tells it, and knows the way out.
    diagnosticLog('The locations of this device could not be told', failure)
    return locations
  }
}
