import type { Extension } from '../../common/appFramework/extension'
import { logOut } from '../../common/auth/leaving/logOut'
import { hrefOf } from '../addresses'
import type { LeavePrompt } from '../form/leavePrompt'
import type { RegistrationServices } from '../registrationServices'

const NAVIGATION = 'org.zanvik.registration.navigation'

/** The head of every registration screen. */
export class NavigationController {
  readonly extensions: readonly Extension[]

  constructor(private readonly services: RegistrationServices) {
    this.extensions = services.settings.descriptor.getExtensions(NAVIGATION, 'link')
  }

  get currentUser() {
    return this.services.session.currentUser
  }

  addressOf({ url = '' }: Extension): string {
    return hrefOf(url)
  }

  async logOut(leavePrompt?: LeavePrompt): Promise<void> {
    if (!leavePrompt || (await leavePrompt.mayLeave())) await logOut(this.services)
  }
}
