import type { OfflineService } from '../offline/offlineService'
import type { CookieStore } from '../page/browser/cookies'
import { isDone } from '../page/http/answers'
import type { Http, HttpAnswer } from '../page/http/http'
import type { PageEvents } from '../page/pageEvents'
import type { PageSession } from '../page/session'
import type { Envelope, NamedRecord, Results } from '../records/common'
import type { LoginInformation, ProviderRecord, UserRecord } from '../records/user'
import { shareCall } from '../util/calls/shareCall'
import type { Constants } from '../util/constants/constants'
import type { Clock } from '../util/dates/clock'
import { LoginExchange, type SecondStep, type SessionAnswer } from './login/loginExchange'
import {
  claimLogin,
  forgetRecords,
  isLoginOfOtherClient,
  isSessionLeft,
  lacksSession,
  loginRecords,
} from './login/loginRecords'
import { NewLogin } from './login/newLogin'
import { PageLogin } from './login/pageLogin'
import { PreviousUser, type UserRecords } from './login/previousUser'
import { StoredPassword } from './login/storedPassword'
import { SessionFailure } from './sessionFailure'
import { User } from './user'
import { isActive, type UserService } from './userService'

type Place = Pick<NamedRecord, 'uuid' | 'display'>

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly clock: Clock
  readonly constants: Constants
  readonly http: Http
  readonly offlineService: OfflineService
  readonly pageEvents: PageEvents
  readonly session: PageSession<User>
  readonly userService: UserService
}

const PATH = { path: '/' }
const A_WEEK = { ...PATH, expires: 7 }

/** A record that is not to be had is an outcome to decide on; any other failure stays one. */
function asNothing(failure: unknown): null {
  if (failure instanceof SessionFailure) return null
  throw failure
}

/** Who is logged in on this device. Pages hand the session on by cookies; each page loads its user anew. */
export class SessionService {
  private readonly exchange: LoginExchange
  private readonly previousUser: PreviousUser
  private readonly newLogin: NewLogin
  private readonly pageLogin: PageLogin
  private readonly storedPassword: StoredPassword

  constructor(private readonly services: Services) {
    this.storedPassword = new StoredPassword(services)
    this.exchange = new LoginExchange(services, this.storedPassword)
    this.previousUser = new PreviousUser(loginRecords(services.offlineService))
    this.newLogin = new NewLogin(services)
    this.pageLogin = new PageLogin(services)
    services.http.isSessionForeign = () => this.isSessionForeign()
    services.http.hasSession = this.exchange.hasSession
  }

  /** The page's user has logged out in another window, or somebody else has logged in there. */
  get isLoginOver(): boolean {
    return this.pageLogin.isOver
  }

  /** The page's user is logged in at this moment. */
  get hasLogin(): boolean {
    return this.pageLogin.user !== undefined && !this.isLoginOver && !isLoginOfOtherClient(this.services.offlineService)
  }

  /**
   * The online client saves at the server, which would record it under whoever has logged in since, and with that
   * person's rights. A device saves in its own store, and sends everybody's records under the session of whoever is
   * logged in. One that somebody else has left, such as by a logout without a network, ends before anything is asked
   * under it, and the server asks for a login.
   */
  private isSessionForeign(): boolean | Promise<boolean> {
    const { offlineService } = this.services
    if (!offlineService.isOfflineApp() && this.pageLogin.user)
      return this.isLoginOver || isLoginOfOtherClient(offlineService)
    return this.isSessionLeft() && this.endLeftSession()
  }

  private readonly isSessionLeft = () => isSessionLeft(this.services.offlineService, this.pageLogin.loginName)

  /** What waits on this device can be sent only after a login at the server. */
  get lacksServerSession(): boolean {
    return lacksSession(this.services.offlineService)
  }

  /** The server has not heard of this login, so the end of an earlier session is not that of the login. */
  get isLoginUnheard(): boolean {
    return this.lacksServerSession || loginRecords(this.services.offlineService).getItem('isLoginUnheard') === true
  }

  /** For the login page, where the next request may be long in coming. Never fails. */
  async endForgottenSession(): Promise<void> {
    if (this.isSessionLeft()) await this.exchange.endSession(this.isSessionLeft)
  }

  private readonly endLeftSession = shareCall(async () => {
    await this.exchange.deleteSession({}, this.isSessionLeft)
    return false
  })

  /** From a login that the server has answered until its user is loaded: the user's rights may have changed. */
  get isLoginNew(): boolean {
    return this.newLogin.isUnderWay
  }

  /** Answers that the server wants a one-time password, or with a session. Fails with a `SessionFailure`. */
  async loginUser(
    username: string,
    password: string,
    location?: Place,
    oneTimePassword?: string,
  ): Promise<SessionAnswer | SecondStep> {
    this.pageLogin.end()
    const { answer, isFromServer } = await this.exchange.createSession({ username, password, oneTimePassword })
    if ('firstFactAuthorization' in answer) return answer
    const { constants, $zanvikCookieStore, offlineService } = this.services
    claimLogin(offlineService)
    loginRecords(offlineService).setItem('isLoginUnheard', !isFromServer)
    // The page may be closed at any moment from here on, and the next one works under this login.
    this.forgetEntryContext()
    if (isFromServer) this.newLogin.begin({ username, password }, location)
    else this.newLogin.forget()
    $zanvikCookieStore.put(constants.currentUser, username, A_WEEK)
    if (location) this.setLoginLocation(location)
    return answer
  }

  resendOTP(username: string, password: string): Promise<HttpAnswer> {
    return this.exchange.resendOneTimePassword(username, password)
  }

  async get(): Promise<Envelope<SessionAnswer | null>> {
    return { data: this.exchange.storedAnswer }
  }

  /** Makes the logged-in user the page's, from the server's records or the device's. Fails with a `SessionFailure`. */
  async loadCredentials(): Promise<UserRecord> {
    const { offlineService, pageEvents, session, userService } = this.services
    const { loginName, isOver, user: own } = this.pageLogin
    if (!loginName || isOver || (!own && isLoginOfOtherClient(offlineService))) {
      if (!loginName && !isOver) await this.destroy()
      pageEvents.emit('event:auth-loginRequired')
      if (own && session.unsaved) return own
      throw new SessionFailure('No User in session. Please login again.')
    }
    const user = await this.userNamed(loginName).catch(failure => this.turnAway(failure))
    this.newLogin.complete()
    this.pageLogin.begin(loginName, user)
    session.currentUser = new User(userService.preferences.addTo(user), this.location?.name)
    void userService.preferences.send(user.uuid)
    pageEvents.emit('event:user-credentialsLoaded', user)
    return user
  }

  async loadProviders(): Promise<Results<ProviderRecord> | null> {
    const { offlineService, session } = this.services
    if (this.isLoginOver) return session.currentProvider && { results: [session.currentProvider] }
    const stored = loginRecords(offlineService).getItem<Results<ProviderRecord>>('providerData')
    session.currentProvider = stored?.results[0] ?? null
    return stored
  }

  /** Ends the session on this device. What offline logins need stays, and so does the login location. */
  async destroy(): Promise<void> {
    const { session } = this.services
    this.pageLogin.end()
    this.forgetUser()
    this.forgetEntryContext()
    session.currentUser = null
    session.currentProvider = null
  }

  /**
   * For this page like a logout in another window: it keeps its user for what is unsaved, and nobody gets into another
   * page without a login. Leaves alone whoever has logged in since. Answers whether anybody was logged in.
   */
  endLogin(): boolean {
    const hadLogin = this.pageLogin.loginName !== undefined
    if (!this.isLoginOver && !isLoginOfOtherClient(this.services.offlineService)) this.forgetUser()
    return hadLogin
  }

  private forgetUser(): void {
    const { $zanvikCookieStore, constants, offlineService } = this.services
    this.newLogin.forget()
    $zanvikCookieStore.remove(constants.currentUser, PATH)
    forgetRecords(offlineService)
  }

  /** What the next login without a server is checked against. The online client has no such login. */
  rememberLogin(username: string, password: string, location: LoginInformation['currentLocation']): void {
    if (this.services.offlineService.isOfflineApp()) this.storedPassword.remember({ username, password }, location)
  }

  /** From then on nobody gets in without the server. */
  forgetLogin(): void {
    this.storedPassword.forget()
  }

  /** Never fails, and doesn't wait long. */
  endServerSession(): Promise<void> {
    return this.exchange.endSession()
  }

  setLoginLocation({ display, uuid }: Place): void {
    this.services.$zanvikCookieStore.put(this.services.constants.locationCookieName, { name: display, uuid }, A_WEEK)
  }

  getLoginLocationUuid(): string | null {
    return this.location?.uuid ?? null
  }

  /**
   * What the login screen proposes. On a device that is where the last login was, and with it the records: people may have
   * chosen another place since, in the online client too, and would miss what they have recorded.
   */
  getUsualLocationUuid(): string | null {
    const own = this.services.offlineService.isOfflineApp() && this.storedPassword.locationUuid
    return own || this.getLoginLocationUuid()
  }

  /** From then on the new password, and only the new one, also opens the device without the server. */
  async changePassword(_userUuid: string, oldPassword: string, newPassword: string): Promise<HttpAnswer> {
    const { constants, http } = this.services
    const { loginName } = this.pageLogin
    const answer = await http.post(
      constants.passwordUrl,
      { oldPassword, newPassword },
      { accepts: isDone, expected: [400, 500] },
    )
    this.storedPassword.changed(loginName, newPassword)
    return answer
  }

  /** The day that a user has dated entries back to, and the provider they acted for, are nobody else's. */
  private forgetEntryContext(): void {
    const { $zanvikCookieStore, constants } = this.services
    $zanvikCookieStore.remove(constants.retrospectiveEntryEncounterDateCookieName, PATH)
    $zanvikCookieStore.remove(constants.grantProviderAccessDataCookieName, PATH)
  }

  private get location(): { readonly name?: string; readonly uuid: string } | undefined {
    return this.services.$zanvikCookieStore.get(this.services.constants.locationCookieName)
  }

  /** The server is asked after a login there, or when the device doesn't know the user. */
  private async userNamed(loginName: string): Promise<UserRecord> {
    const previous = this.previousUser.find(loginName)
    if (previous) this.services.userService.restore(previous)
    if (previous && !this.isLoginNew) return previous.user

    const records = (await this.recordsOf(loginName)) ?? previous
    if (!records) throw new SessionFailure('Could not get roles for the current user.')
    this.previousUser.keep(loginName, records)
    return records.user
  }

  /** Nothing when the user's record is not to be had; fails for a user without an active provider. */
  private async recordsOf(loginName: string): Promise<UserRecords | undefined> {
    const { userService } = this.services
    const asking = { anew: this.isLoginNew }
    const user = (await userService.getUser(loginName, asking).catch(asNothing))?.results[0]
    if (!user) return undefined
    const providers = await userService.getProviderForUser(user.uuid, asking).catch(asNothing)
    if (providers?.results.some(isActive)) return { user, providers }
    // What the device knew before must not let this user in again.
    this.previousUser.forget(loginName)
    throw new SessionFailure(providers ? 'YOU_HAVE_NOT_BEEN_SETUP_PROVIDER' : 'COULD_NOT_GET_PROVIDER')
  }

  /** Whoever is turned away leaves no session behind that the next person on this device could use. */
  private async turnAway(failure: unknown): Promise<never> {
    const { isLoginNew } = this
    await this.destroy()
    if (isLoginNew) await this.endServerSession()
    throw failure
  }
}
