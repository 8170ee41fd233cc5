import type { LoginInformation, UserRecord } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { OfflineService } from '../offlineService'
import type { DbNameService } from './dbNameService'
import type { Database } from './localStore'
import { type StoreChoice, storeOf } from './storeOf'

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'vellicoMetaDataDb' | 'LoginInformation'>
  readonly dbNameService: Pick<DbNameService, 'getDbName'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp' | 'isOfflineApp'>
}

/**
 * Opens the databases before a screen that reads them: the shared one and, after a login, the patient database of this
 * user and location. Decided anew each time, from the last login and not from the location that is shown.
 */
export const offlineDbInitialization = (services: Services) => async (): Promise<Database | undefined> => {
  const { constants, dbNameService, offlineService } = services
  if (!offlineService.isOfflineApp()) return undefined
  const metaData = await open(services, constants.vellicoMetaDataDb)
  const location = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation?.display
  if (!location) return metaData
  const user = offlineService.getItem<{ readonly results: readonly UserRecord[] }>('userData')?.results[0]
  if (!user) throw new Error('Nothing is stored of the user who logged in')
  const name = await dbNameService.getDbName(user.username, location)
  offlineService.setItem('dbNames', [...new Set([...(offlineService.getItem<string[]>('dbNames') ?? []), name])])
  offlineService.setItem('currentDbName', name)
  return open(services, name)
}

async function open(services: StoreChoice, name: string): Promise<Database> {
  const store = storeOf(services)
  const database = await store.initSchema(name)
  store.init(database)
  return database
}
