import { autorun, observable } from 'mobx'
import { LOGIN_REQUIRED } from '../../common/auth/leaving/loginRequests'
import { SessionFailure } from '../../common/auth/sessionFailure'
import { retryFailedRun } from '../../common/offline/sync/syncOutcome'
import { HttpFailure, isWithoutAnswer } from '../../common/page/http/http'
import { model } from '../../common/page/model'
import type { LoginLocation } from '../../common/records/metadata'
import type { HomeServices } from '../homeServices'
import { formerLocations, locationsOnDevice } from './locationsOnDevice'
import { type LoginData, readLoginData } from './loginInitialization'
import { isOwnPage } from './ownPage'
import { pageAfterLogin } from './pageAfterLogin'

export const RESENT = 'LOGIN_LABEL_RESEND_SUCCESS'
const NOT_ON_DEVICE = 'LOGIN_LABEL_LOCATION_NOT_ON_DEVICE'
const WRONG_LOGIN = 'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'
const WRONG_OTP = 'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY'
/** After these the login begins anew. */
const STARTS_ANEW = ['LOGIN_LABEL_MAX_FAILED_ATTEMPTS', 'LOGIN_LABEL_OTP_EXPIRED']

const PATH = { path: '/' }

interface LoginInfo {
  username: string
  password: string
  currentLocation: LoginLocation | null
  otp: string
}

/** Logs a person in, with the server or without it. */
export class LoginController {
  readonly loginInfo = observable<LoginInfo>(
    { username: '', password: '', currentLocation: null, otp: '' },
    undefined,
    { deep: false },
  )
  locations: readonly LoginLocation[]
  locales: readonly string[]
  /** The server wants a one-time password beside the name and the password. */
  showOTP = false
  errorMessageTranslateKey: string | null = null
  locationIsMissing = false
  /** Where work can go on without the server, once a login elsewhere was refused for that. */
  usableLocations: readonly LoginLocation[] = []
  /** The login has succeeded, and the next page is loading. */
  isLoggedIn = false
  /** The server has not judged the last attempt. */
  private isUnheard = false

  constructor(
    private readonly services: HomeServices,
    readonly inputs: { readonly initialData: LoginData },
  ) {
    this.locations = inputs.initialData.locations
    this.locales = inputs.initialData.locales
    this.preselect(services.sessionService.getUsualLocationUuid())
    if (services.navigation.parameters.showLoginMessage) this.errorMessageTranslateKey = WRONG_LOGIN
    model(this, { services: false, inputs: false })
  }

  start(): () => void {
    const { networkStatusService, sessionService } = this.services
    this.tellWhySentHere()
    this.speakAllowedLanguage()
    // After the screen is drawn: a tablet's store holds the page up while it answers.
    if (this.inputs.initialData.isOld) requestAnimationFrame(() => setTimeout(() => void this.readAnew()))
    return autorun(() => {
      if (networkStatusService.isOnline()) void sessionService.endForgottenSession()
    })
  }

  get selectedLocale(): string {
    return this.services.$zanvikTranslate.use()
  }

  /** What the person reads. A password that the server never saw may be right, so nobody calls it wrong. */
  get sentences(): readonly string[] {
    const key = this.errorMessageTranslateKey
    if (!key) return []
    if (key === WRONG_LOGIN && this.isUnheard)
      return [this.services.offlineService.isOfflineApp() ? 'LOGIN_LABEL_WITHOUT_SERVER' : 'SERVER_NOT_REACHED_KEY']
    if (key !== NOT_ON_DEVICE) return [key]
    return [key, this.usableLocations.length ? 'LOGIN_LABEL_LOCATIONS_ON_DEVICE' : 'LOGIN_LABEL_NO_LOCATION_ON_DEVICE']
  }

  /** The page changes its language at once, and the pages to come keep it. */
  selectLocale(locale: string): void {
    void this.services.$zanvikTranslate.use(locale)
  }

  /** At the first start the app is in English, which may be none of the hospital's languages. */
  private speakAllowedLanguage(): void {
    const [first] = this.locales
    if (first && !this.locales.includes(this.selectedLocale)) this.selectLocale(first)
  }

  selectLocation(location: LoginLocation | null): void {
    this.loginInfo.currentLocation = location
    this.locationIsMissing = false
  }

  /** One at a time: a login begins by ending the server's session, which would be that of the one under way. */
  async login(): Promise<void> {
    const { singleSubmit, spinner } = this.services
    const location = this.loginInfo.currentLocation
    this.locationIsMissing = !location
    if (location)
      await singleSubmit.run(() => spinner.forPromise(this.signIn(location)).catch(failure => this.refuse(failure)))
  }

  async resendOTP(): Promise<void> {
    const { messagingService, sessionService, spinner } = this.services
    const { username, password } = this.loginInfo
    try {
      await spinner.forPromise(sessionService.resendOTP(username, password))
      this.errorMessageTranslateKey = RESENT
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      if (failure.status === 429) this.startAnew('LOGIN_LABEL_MAX_RESEND_ATTEMPTS')
      if (isWithoutAnswer(failure)) messagingService.showMessage('error', 'SERVER_NOT_REACHED_KEY')
    }
  }

  /** Back to the name and the password. */
  cancelOTP(): void {
    this.showOTP = false
    Object.assign(this.loginInfo, { password: '', otp: '' })
    this.errorMessageTranslateKey = null
  }

  private tellWhySentHere(): void {
    const { pageStorage } = this.services
    this.errorMessageTranslateKey = pageStorage.getItem(LOGIN_REQUIRED) ?? this.errorMessageTranslateKey
    pageStorage.removeItem(LOGIN_REQUIRED)
  }

  private preselect(locationUuid: string | null): void {
    this.loginInfo.currentLocation = this.locations.find(({ uuid }) => uuid === locationUuid) ?? null
  }

  private async readAnew(): Promise<void> {
    const { locations, locales } = await readLoginData(this.services)
    this.locations = locations
    this.locales = locales
    this.speakAllowedLanguage()
    this.preselect(this.loginInfo.currentLocation?.uuid ?? this.services.sessionService.getUsualLocationUuid())
  }

  private async signIn(location: LoginLocation): Promise<void> {
    const { $zanvikCookieStore, constants, messagingService, pageEvents, session, sessionService, userService } =
      this.services
    // Keyboards that propose words put a blank behind them, and codes are copied from messages with theirs. Nobody sees it.
    this.loginInfo.username = this.loginInfo.username.trim()
    this.loginInfo.otp = this.loginInfo.otp.replace(/\s/g, '')
    const { username, password, otp } = this.loginInfo
    this.errorMessageTranslateKey = null
    messagingService.clearAll()
    const lastLocationUuid = sessionService.getUsualLocationUuid()
    const answer = await sessionService.loginUser(username, password, location, this.showOTP ? otp : undefined)
    $zanvikCookieStore.remove(constants.JSESSIONID, PATH)
    if ('firstFactAuthorization' in answer) {
      this.showOTP = true
      return
    }
    const hasServer = sessionService.isLoginNew
    const user = await sessionService.loadCredentials()
    if (hasServer) retryFailedRun(this.services.offlineService)
    else await this.requireOnDevice(user.username, location, lastLocationUuid)
    sessionService.rememberLogin(username, password, location)
    pageEvents.emit('event:auth-loggedin')
    session.currentUser?.addDefaultLocale(this.selectedLocale)
    await userService.savePreferences()
    await this.goOn(location)
  }

  /** A location that the device lacks cannot be set up without the server. The last login stays as it was. */
  private async requireOnDevice(username: string, location: LoginLocation, lastUuid: string | null): Promise<void> {
    if ((await locationsOnDevice(this.services, username, [location])).length) return
    await this.services.sessionService.destroy()
    this.locations = [...this.locations, ...(await formerLocations(this.services, username, this.locations))]
    this.usableLocations = await locationsOnDevice(this.services, username, this.locations)
    const offered = this.usableLocations.find(({ uuid }) => uuid === lastUuid) ?? this.usableLocations[0]
    if (offered) this.loginInfo.currentLocation = offered
    throw new SessionFailure(NOT_ON_DEVICE)
  }

  /** In place of this page: the back key must not bring back a form with the password in it. */
  private async goOn(location: LoginLocation): Promise<void> {
    const { navigation } = this.services
    const { from } = navigation.parameters
    this.isLoggedIn = true
    const next =
      typeof from === 'string' && isOwnPage(from, window.location.href)
        ? from
        : await pageAfterLogin(this.services, location)
    navigation.openPage(next, { replace: true })
  }

  private refuse(failure: unknown): void {
    if (!(failure instanceof SessionFailure)) throw failure
    this.isUnheard = failure.isUnheard
    if (STARTS_ANEW.includes(failure.reason)) this.startAnew(failure.reason)
    else this.errorMessageTranslateKey = failure.reason
    if (failure.reason === WRONG_OTP) this.loginInfo.otp = ''
  }

  private startAnew(reason: string): void {
    this.showOTP = false
    Object.assign(this.loginInfo, { username: '', password: '', otp: '' })
    this.errorMessageTranslateKey = reason
  }
}
