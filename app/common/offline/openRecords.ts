import type { Navigation } from '../page/routing/navigation'
import type { PageSession } from '../page/session'
import type { LoginInformation } from '../records/user'
import type { Constants } from '../util/constants/constants'
import { InitialSyncStatus } from './initialSyncStatus'
import type { OfflineService } from './offlineService'
import type { Database } from './store/localStore'
import { type StoreChoice, storeOf } from './store/storeOf'

const FIRST_SYNCHRONISATION = '../offline/index.html#/scheduler'

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'defaultVellicoDb' | 'LoginInformation'>
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly offlineDbInitialization: () => Promise<Database | undefined>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp' | 'isOfflineApp'>
  readonly session: Pick<PageSession, 'currentUser'>
  readonly sessionService: { readonly isLoginNew: boolean; loadCredentials(): Promise<unknown> }
}

/**
 * Opens the databases for a page that works with records. A changed rule can name one that has had no download yet, and
 * would show an empty hospital: the person gets there as after a login.
 */
export async function openRecords(services: Services): Promise<Database | undefined> {
  const { constants, navigation, offlineDbInitialization, offlineService, session, sessionService } = services
  // Once it knows its user and has opened a database, a page keeps that.
  const isStarting = offlineService.isOfflineApp() && !(session.currentUser && storeOf(services).getNameOfCurrent())
  // Somebody went back from the login before it was over: until its end the databases are those of the last user.
  if (isStarting && sessionService.isLoginNew) await sessionService.loadCredentials()
  const database = await offlineDbInitialization()
  const location = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation
  const name = offlineService.getItem<string>('currentDbName')
  if (!isStarting || !location || !name) return database
  if (new InitialSyncStatus(services, name, location.uuid).isComplete) return database
  navigation.openPage(FIRST_SYNCHRONISATION, { replace: true })
  // This page is about to go.
  return new Promise(() => undefined)
}
