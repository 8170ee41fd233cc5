import type { OfflineService } from '../offline/offlineService'
import type { CookieStore } from '../page/cookies'
import type { Http, HttpAnswer } from '../page/http'
import type { PageEvents } from '../page/pageEvents'
import type { PageSession } from '../page/session'
import type { Envelope, NamedRecord, Results } from '../records/common'
import type { LoginInformation, ProviderRecord, UserRecord } from '../records/user'
import type { Constants } from '../util/constants'
import { LoginExchange, type SecondStep, type SessionAnswer, WRONG_LOGIN } from './loginExchange'
import { SessionFailure } from './sessionFailure'
import { User } from './user'
import type { UserService } from './userService'

type Place = Pick<NamedRecord, 'uuid' | 'display'>

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Constants
  readonly http: Http
  readonly offlineService: OfflineService
  readonly pageEvents: PageEvents
  readonly session: PageSession<User>
  readonly userService: UserService
}

const A_WEEK = { path: '/', expires: 7 }
const isActive = ({ retired }: ProviderRecord) => !retired || retired === 'false'

/** Who is logged in on this device. Pages hand the session on by cookies; each page loads its user anew. */
export class SessionService {
  private readonly exchange: LoginExchange

  constructor(private readonly services: Services) {
    this.exchange = new LoginExchange(services)
  }

  /** Answers that the server wants a one-time password, or with a session. Fails with a `SessionFailure`. */
  async loginUser(username: string, password: string, location?: Place, oneTimePassword?: string): Promise<SessionAnswer | SecondStep> {
    const { answer, isFromServer } = await this.exchange.begin({ username, password, oneTimePassword })
    if ('firstFactAuthorization' in answer) return answer
    if (answer.authenticated !== true) throw new SessionFailure(WRONG_LOGIN)
    const { constants, $zanvikCookieStore, userService } = this.services
    $zanvikCookieStore.put(constants.currentUser, username, A_WEEK)
    if (location) $zanvikCookieStore.put(constants.locationCookieName, { name: location.display, uuid: location.uuid }, A_WEEK)
    if (isFromServer) userService.expectNewRights()
    return answer
  }

  resendOTP(username: string, password: string): Promise<HttpAnswer> {
    return this.exchange.resendOneTimePassword({ username, password })
  }

  async get(): Promise<Envelope<SessionAnswer | null>> {
    return { data: this.exchange.storedAnswer }
  }

  /** Makes the logged-in user the page's, from the server's records or the device's. Fails with a `SessionFailure`. */
  async loadCredentials(): Promise<UserRecord> {
    const { $zanvikCookieStore, constants, pageEvents, session, userService } = this.services
    const username = $zanvikCookieStore.get<string>(constants.currentUser)
    if (!username) {
      await this.destroy()
      pageEvents.emit('event:auth-loginRequired')
      throw new SessionFailure('No User in session. Please login again.')
    }
    const user = (await this.currentRecord(username)) ?? this.restorePrevious(username)
    if (!user) return this.refuse('Could not get roles for the current user.')
    session.currentUser = new User(userService.preferences.addTo(user), this.location?.name)
    void userService.preferences.send(user.uuid)
    pageEvents.emit('event:user-credentialsLoaded', user)
    return user
  }

  async loadProviders(): Promise<Results<ProviderRecord> | null> {
    const stored = this.services.offlineService.getItem<Results<ProviderRecord>>('providerData')
    this.services.session.currentProvider = stored?.results[0] ?? null
    return stored
  }

  /** Ends the session on this device. What offline logins need stays, and so does the login location. */
  async destroy(): Promise<void> {
    const { $zanvikCookieStore, constants, session } = this.services
    for (const name of [constants.currentUser, constants.retrospectiveEntryEncounterDateCookieName, constants.grantProviderAccessDataCookieName]) {
      $zanvikCookieStore.remove(name, { path: '/' })
    }
    session.currentUser = null
    session.currentProvider = null
  }

  getLoginLocationUuid(): string | null {
    return this.location?.uuid ?? null
  }

  changePassword(_userUuid: string, oldPassword: string, newPassword: string): Promise<HttpAnswer> {
    return this.services.http.post(this.services.constants.passwordUrl, { oldPassword, newPassword }, { withCredentials: true })
  }

  private get location(): { readonly name?: string; readonly uuid: string } | undefined {
    return this.services.$zanvikCookieStore.get(this.services.constants.locationCookieName)
  }

  private async refuse(reason: string): Promise<never> {
    await this.destroy()
    throw new SessionFailure(reason)
  }

  /** The user of that name with an active provider; nothing when neither server nor device knows the user. */
  private async currentRecord(username: string): Promise<UserRecord | undefined> {
    const { offlineService, userService } = this.services
    const users = await userService.getUser(username).catch(() => null)
    const user = users?.results[0]
    if (!user) return undefined
    const providers = await userService.getProviderForUser(user.uuid).catch(() => this.refuse('COULD_NOT_GET_PROVIDER'))
    if (!providers.results.some(isActive)) return this.refuse('YOU_HAVE_NOT_BEEN_SETUP_PROVIDER')
    offlineService.setItem('previousUserInfo', user)
    offlineService.setItem('previousProviderData', providers)
    return user
  }

  /** Somebody else may have tried to log in since this user did, and left other records behind. */
  private restorePrevious(username: string): UserRecord | undefined {
    const { constants, offlineService, userService } = this.services
    const user = offlineService.getItem<UserRecord>('previousUserInfo')
    const lastLogin = offlineService.getItem<LoginInformation>(constants.LoginInformation)
    const names = [user?.username, lastLogin?.username].map(name => name?.toLowerCase())
    if (!user || !names.includes(username.toLowerCase())) return undefined
    userService.restore(user, offlineService.getItem('previousProviderData'))
    return user
  }
}
