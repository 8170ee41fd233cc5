import type { Extension } from '../../common/appFramework/extension'
import { logOut } from '../../common/auth/leaving/logOut'
import { hrefOf } from '../addresses'
import type { LeavePrompt } from '../form/leavePrompt'
import type { RegistrationServices } from '../registrationServices'

/** The head of every registration screen. */
export class NavigationController {
  constructor(private readonly services: RegistrationServices) {}

  get extensions(): readonly Extension[] {
    return this.services.initialization.look.links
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
