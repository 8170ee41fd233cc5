import type { Navigation } from '../../page/routing/navigation'
import type { SessionService } from '../sessionService'
import { LOGIN_PAGE } from './loginRequests'

interface Services {
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly sessionService: Pick<SessionService, 'destroy' | 'endServerSession'>
}

/** What every logout control does. Nothing of the page survives it. */
export async function logOut({ navigation, sessionService }: Services): Promise<void> {
  await sessionService.destroy()
  await sessionService.endServerSession()
  navigation.openPage(LOGIN_PAGE)
}
