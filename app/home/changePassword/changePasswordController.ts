import { observable } from 'mobx'
import { HttpFailure, isWithoutAnswer } from '../../common/page/http/http'
import { serverMessage } from '../../common/page/http/httpErrors'
import { model } from '../../common/page/model'
import type { HomeServices } from '../homeServices'
import { type PasswordPolicies, passwordPoliciesOf } from './passwordPolicies'

type Services = Pick<
  HomeServices,
  | 'authenticator'
  | 'messagingService'
  | 'navigation'
  | 'session'
  | 'sessionService'
  | 'singleSubmit'
  | 'spinner'
  | 'userService'
>

const EMPTY = { oldPassword: '', newPassword: '', confirmPassword: '' }

/** Changes the user's password on the server. */
export class ChangePasswordController {
  readonly loginInfo = observable({ ...EMPTY })
  passwordDoesNotMatch = false
  policies: PasswordPolicies = { passwordPolicies: [] }

  constructor(private readonly services: Services) {
    model(this, { services: false })
  }

  start(): void {
    void this.open()
  }

  get username(): string {
    return this.services.session.currentUser?.username ?? ''
  }

  /** At a login, the server reads a password up to its first colon. It takes one with a colon all the same. */
  get hasColon(): boolean {
    return this.loginInfo.newPassword.includes(':')
  }

  async changePassword(): Promise<void> {
    const { oldPassword, newPassword, confirmPassword } = this.loginInfo
    if (!oldPassword || !newPassword || !confirmPassword || this.hasColon) return
    this.passwordDoesNotMatch = newPassword !== confirmPassword
    if (!this.passwordDoesNotMatch) await this.services.singleSubmit.run(() => this.send(oldPassword, newPassword))
  }

  redirectToHomePage(): Promise<void> {
    return this.services.navigation.go('dashboard')
  }

  private async open(): Promise<void> {
    const { authenticator, navigation, sessionService } = this.services
    try {
      await authenticator.authenticateUser()
    } catch {
      return navigation.go('login')
    }
    await Promise.all([sessionService.loadCredentials(), this.loadPolicies()])
  }

  private async loadPolicies(): Promise<void> {
    try {
      this.policies = passwordPoliciesOf((await this.services.userService.getPasswordPolicies()).data)
    } catch (failure) {
      this.tellOfNoAnswer(failure)
    }
  }

  private async send(oldPassword: string, newPassword: string): Promise<void> {
    const { messagingService, session, sessionService, spinner } = this.services
    messagingService.clearAll()
    try {
      await spinner.forPromise(sessionService.changePassword(session.currentUser?.uuid ?? '', oldPassword, newPassword))
      messagingService.showMessage('info', 'CHANGE_PASSWORD_SUCCESSFUL_MESSAGE')
      Object.assign(this.loginInfo, EMPTY)
    } catch (failure) {
      this.tellOfNoAnswer(failure)
      // Most servers give no reason, and answer as if they had failed.
      if (failure.status === 400 || failure.status === 500)
        messagingService.showMessage('error', serverMessage(failure) || 'PASSWORD_REFUSED_KEY')
    }
  }

  /** The page tells most of what the server itself answers. */
  private tellOfNoAnswer(failure: unknown): asserts failure is HttpFailure {
    if (!(failure instanceof HttpFailure)) throw failure
    if (isWithoutAnswer(failure)) this.services.messagingService.showMessage('error', 'SERVER_NOT_REACHED_KEY')
  }
}
