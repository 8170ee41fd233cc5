import { observable } from 'mobx'
import { SessionFailure } from '../../common/auth/sessionFailure'
import { failureStatus } from '../../common/page/http'
import { model } from '../../common/page/model'
import type { LoginLocation } from '../../common/records/metadata'
import type { LoginInformation } from '../../common/records/user'
import type { HomeServices } from '../homeServices'
import { byDisplay } from '../locations'
import type { LoginData } from './loginInitialization'
import { isOwnPage } from './ownPage'

const WRONG_LOGIN = 'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'
const WRONG_OTP = 'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY'
export const RESENT = 'LOGIN_LABEL_RESEND_SUCCESS'
/** After these the login begins anew. */
const STARTS_ANEW = ['LOGIN_LABEL_MAX_FAILED_ATTEMPTS', 'LOGIN_LABEL_OTP_EXPIRED']

const PATH = { path: '/' }

/** Logs a person in, with the server or without it. */
export class LoginController {
  readonly loginInfo = observable({ username: '', password: '', currentLocation: null as LoginLocation | null, otp: '' }, undefined, { deep: false })
  locales: readonly string[] = []
  /** The server wants a one-time password beside the name and the password. */
  showOTP = false
  errorMessageTranslateKey: string | null = null
  locationIsMissing = false

  constructor(
    private readonly services: HomeServices,
    readonly inputs: { readonly initialData: LoginData },
  ) {
    const { $zanvikCookieStore, constants, navigation } = services
    const last = $zanvikCookieStore.get<{ readonly uuid: string }>(constants.locationCookieName)
    this.loginInfo.currentLocation = this.locations.find(({ uuid }) => uuid === last?.uuid) ?? null
    if (navigation.parameters.showLoginMessage) this.errorMessageTranslateKey = WRONG_LOGIN
    model(this, { services: false, inputs: false })
  }

  start(): void {
    void this.loadLocales()
  }

  get locations(): readonly LoginLocation[] {
    return byDisplay(this.inputs.initialData.locations)
  }

  get selectedLocale(): string {
    return this.services.$zanvikTranslate.use()
  }

  /** The page changes its language at once, and the pages to come keep it. */
  selectLocale(locale: string): void {
    void this.services.$zanvikTranslate.use(locale)
  }

  selectLocation(location: LoginLocation | null): void {
    this.loginInfo.currentLocation = location
    this.locationIsMissing = false
  }

  async login(): Promise<void> {
    this.locationIsMissing = !this.loginInfo.currentLocation
    if (this.locationIsMissing) return
    this.errorMessageTranslateKey = null
    await this.services.spinner.forPromise(this.signIn()).catch(failure => this.refuse(failure))
  }

  async resendOTP(): Promise<void> {
    const { sessionService, spinner } = this.services
    const { username, password } = this.loginInfo
    try {
      await spinner.forPromise(sessionService.resendOTP(username, password))
      this.errorMessageTranslateKey = RESENT
    } catch (failure) {
      if (failureStatus(failure) === 429) this.startAnew('LOGIN_LABEL_MAX_RESEND_ATTEMPTS')
    }
  }

  private async loadLocales(): Promise<void> {
    const answer = await this.services.localeService.allowedLocalesList()
    this.locales = answer?.data.replace(/\s/g, '').split(',') ?? []
  }

  private async signIn(): Promise<void> {
    const { $zanvikCookieStore, constants, pageEvents, sessionService } = this.services
    const { username, password, currentLocation, otp } = this.loginInfo
    const answer = await sessionService.loginUser(username, password, currentLocation ?? undefined, this.showOTP ? otp : undefined)
    $zanvikCookieStore.remove(constants.JSESSIONID, PATH)
    if ('firstFactAuthorization' in answer) {
      this.showOTP = true
      return
    }
    await sessionService.loadCredentials()
    this.remember()
    pageEvents.emit('event:auth-loggedin')
    await this.savePreferences()
    this.goOn()
  }

  /** Keeps what the next login without a server is checked against, and nothing that the last user has left. */
  private remember(): void {
    const { $zanvikCookieStore, constants, offlineService } = this.services
    const { username, password, currentLocation } = this.loginInfo
    const digest = offlineService.encrypt(password, constants.encryptionType.SHA3)
    if (currentLocation) offlineService.setItem(constants.LoginInformation, { username, password: digest, currentLocation } satisfies LoginInformation)
    $zanvikCookieStore.remove(constants.retrospectiveEntryEncounterDateCookieName, PATH)
    $zanvikCookieStore.remove(constants.grantProviderAccessDataCookieName, PATH)
  }

  private async savePreferences(): Promise<void> {
    this.services.session.currentUser?.addDefaultLocale(this.selectedLocale)
    await this.services.userService.savePreferences()
  }

  private goOn(): void {
    const { navigation } = this.services
    const { from } = navigation.parameters
    navigation.openPage(typeof from === 'string' && isOwnPage(from, window.location.href) ? from : '../offline/index.html#/scheduler')
  }

  private refuse(failure: unknown): void {
    if (!(failure instanceof SessionFailure)) throw failure
    if (STARTS_ANEW.includes(failure.reason)) this.startAnew(failure.reason)
    this.errorMessageTranslateKey = failure.reason
    if (failure.reason === WRONG_OTP) this.loginInfo.otp = ''
  }

  private startAnew(reason: string): void {
    this.showOTP = false
    Object.assign(this.loginInfo, { username: '', password: '', otp: '' })
    this.errorMessageTranslateKey = reason
  }
}
