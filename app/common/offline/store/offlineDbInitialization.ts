import type { PageEvents } from '../../page/pageEvents'
import type { PageSession } from '../../page/session'
import type { Constants } from '../../util/constants/constants'
import type { OfflineService } from '../offlineService'
import { type DbNameService, lastLogin } from './dbNameService'
import type { Database } from './localStore'
import { type StoreChoice, storeOf } from './storeOf'

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'vellicoMetaDataDb' | 'LoginInformation'>
  readonly dbNameService: Pick<DbNameService, 'getDbNameAt' | 'keepName'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp' | 'isOfflineApp'>
  readonly pageEvents: PageEvents
  readonly session: Pick<PageSession, 'currentUser'>
}

/**
 * Opens the databases before a screen that reads them: the shared one and, after a login, the patient database of this
 * user and location. It follows the last login, not the location that is shown. A page that has loaded its user keeps
 * its database, whoever logs in in another window.
 */
export function offlineDbInitialization(services: Services): () => Promise<Database | undefined> {
  let own: Promise<string | undefined> | undefined
  services.pageEvents.on('event:auth-loggedin', () => {
    own = undefined
  })
  return async () => {
    if (!services.offlineService.isOfflineApp()) return undefined
    const metaData = await open(services, services.constants.vellicoMetaDataDb)
    const kept = services.session.currentUser ? await own?.catch(() => undefined) : undefined
    if (!kept) own = nameOfLastLogin(services)
    const name = kept || (await own)
    return name ? open(services, name) : metaData
  }
}

async function nameOfLastLogin(services: Services): Promise<string | undefined> {
  const { dbNameService, offlineService } = services
  const login = lastLogin(services)
  if (!login) return undefined
  const name = await dbNameService.getDbNameAt(login.username, login.location)
  dbNameService.keepName(login.location)
  offlineService.setItem('dbNames', [...new Set([...(offlineService.getItem<string[]>('dbNames') ?? []), name])])
  offlineService.setItem('currentDbName', name)
  return name
}

async function open(services: StoreChoice, name: string): Promise<Database> {
  const store = storeOf(services)
  const database = await store.initSchema(name)
  store.init(database)
  return database
}
