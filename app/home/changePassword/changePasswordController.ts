import { observable } from 'mobx'
import { failureStatus, NO_ANSWER } from '../../common/page/http'
import { model } from '../../common/page/model'
import type { HomeServices } from '../homeServices'
import { type PasswordPolicies, passwordPoliciesOf } from './passwordPolicies'

type Services = Pick<HomeServices, 'authenticator' | 'constants' | 'messagingService' | 'navigation' | 'session' | 'sessionService' | 'spinner' | 'userService'>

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

  async changePassword(): Promise<void> {
    const { oldPassword, newPassword, confirmPassword } = this.loginInfo
    if (!oldPassword || !newPassword || !confirmPassword) return
    this.passwordDoesNotMatch = newPassword !== confirmPassword
    if (this.passwordDoesNotMatch) return
    const { constants, messagingService, session, sessionService, spinner } = this.services
    try {
      await spinner.forPromise(sessionService.changePassword(session.currentUser?.uuid ?? '', oldPassword, newPassword))
      messagingService.showMessage('info', 'CHANGE_PASSWORD_SUCCESSFUL_MESSAGE')
      Object.assign(this.loginInfo, EMPTY)
    } catch (failure) {
      // The page tells what the server answers, but not that it gives no answer.
      if (failureStatus(failure) === NO_ANSWER) messagingService.showMessage('error', constants.offlineErrorMessages.networkError)
    }
  }

  redirectToHomePage(): Promise<void> {
    return this.services.navigation.go('dashboard')
  }

  private async open(): Promise<void> {
    const { authenticator, navigation, sessionService, userService } = this.services
    try {
      await authenticator.authenticateUser()
    } catch {
      return navigation.go('login')
    }
    const [, policies] = await Promise.allSettled([sessionService.loadCredentials(), userService.getPasswordPolicies()])
    if (policies.status === 'fulfilled') this.policies = passwordPoliciesOf(policies.value.data)
  }
}
