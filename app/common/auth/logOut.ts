import type { Navigation } from '../page/navigation'
import { LOGIN_PAGE } from './loginRequests'
import type { SessionService } from './sessionService'

interface Services {
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly sessionService: Pick<SessionService, 'destroy'>
}

/** What every logout control does. Nothing of the page survives it. */
export async function logOut({ navigation, sessionService }: Services): Promise<void> {
  await sessionService.destroy()
  navigation.openPage(LOGIN_PAGE)
}
