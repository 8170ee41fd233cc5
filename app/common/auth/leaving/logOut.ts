import type { OfflineService } from '../../offline/offlineService'
import type { Navigation } from '../../page/routing/navigation'
import type { SessionService } from '../sessionService'
import { LOGIN_PAGE } from './loginRequests'

interface Services {
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly offlineService: Pick<OfflineService, 'isOfflineApp'>
  readonly sessionService: Pick<SessionService, 'destroy' | 'endServerSession'>
}

/** What every logout control does. Nothing of the page survives it. */
export async function logOut({ navigation, offlineService, sessionService }: Services): Promise<void> {
  await sessionService.destroy()
  // A device keeps the server's session: it sends what waits after the next login without a network. A shared computer
  // has no use for it.
  if (!offlineService.isOfflineApp()) await sessionService.endServerSession()
  navigation.openPage(LOGIN_PAGE)
}
