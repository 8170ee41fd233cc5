import type { OfflineService } from '../offline/offlineService'
import type { Http, HttpAnswer } from '../page/http'
import type { PageSession } from '../page/session'
import type { Results } from '../records/common'
import type { ProviderRecord, UserRecord } from '../records/user'
import type { Constants } from '../util/constants'
import { Preferences } from './preferences'
import { SessionFailure } from './sessionFailure'
import type { User } from './user'

const REPRESENTATION = 'custom:(username,uuid,person:(uuid,),privileges:(name,retired),userProperties)'
/** How long a page waits for an answer that the device can do without. */
const PATIENCE = 5000

interface Services {
  readonly constants: Pick<Constants, 'userUrl' | 'providerUrl' | 'passwordPolicyUrl'>
  readonly http: Http
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem'>
  readonly session: PageSession<User>
}

/** The name in "superman - Clark Kent-Lane", the identifier being in front. */
function providerName({ display = '' }: ProviderRecord): string | undefined {
  const [, name] = /\s-\s+(.*)/.exec(display) ?? /-([^-]*)/.exec(display) ?? []
  return name?.trim()
}

/** The records of the user and the provider: the server's after a login, the device's from then on. */
export class UserService {
  readonly preferences: Preferences
  private readonly isOutdated = { user: false, provider: false }

  constructor(private readonly services: Services) {
    this.preferences = new Preferences(services)
  }

  /** After a login at the server, rights may have changed: the next reads ask for them once more. */
  expectNewRights(): void {
    Object.assign(this.isOutdated, { user: true, provider: true })
  }

  async getUser(username: string): Promise<Results<UserRecord>> {
    const stored = this.stored<UserRecord>('userData')
    const [known] = stored?.results ?? []
    if (stored && known?.username === username && !this.isOutdated.user) return stored
    this.isOutdated.user = false
    const isKnown = known?.username.toLowerCase() === username.toLowerCase()
    const answer = await this.ask<UserRecord>(this.services.constants.userUrl, { username, v: REPRESENTATION }, isKnown)
    if (answer) return this.storeUser(answer, known)
    if (stored && isKnown) return stored
    throw new SessionFailure('Unable to get user data')
  }

  /** Of the user whom `getUser` has answered last. */
  async getProviderForUser(uuid: string): Promise<Results<ProviderRecord>> {
    const stored = this.stored<ProviderRecord>('providerData')
    if (stored && !this.isOutdated.provider) return stored
    this.isOutdated.provider = false
    const answer = (await this.ask<ProviderRecord>(this.services.constants.providerUrl, { user: uuid }, stored !== null)) ?? stored
    const [provider, ...others] = answer?.results ?? []
    const named = provider ? { ...answer, results: [{ ...provider, name: providerName(provider) }, ...others] } : null
    this.services.offlineService.setItem('providerData', named)
    if (named) return named
    throw new SessionFailure('UNABLE_TO_GET_PROVIDER_DATA')
  }

  /** Makes an earlier user of this device the one whom everything stored belongs to. */
  restore(user: UserRecord, providers: Results<ProviderRecord> | null): void {
    this.services.offlineService.setItem('userData', { results: [user] })
    this.services.offlineService.setItem('providerData', providers)
  }

  /** Over as soon as the device has the change: the server gets it when it can be reached. */
  async savePreferences(): Promise<void> {
    const user = this.services.session.currentUser
    if (!user) return
    const { uuid, userProperties = {} } = user.toContract()
    user.userProperties = userProperties
    this.preferences.keep(uuid, userProperties)
    void this.preferences.send(uuid)
  }

  getPasswordPolicies(): Promise<HttpAnswer<Readonly<Record<string, string>>>> {
    return this.services.http.get(this.services.constants.passwordPolicyUrl, { withCredentials: true })
  }

  private storeUser(answer: Results<UserRecord>, known: UserRecord | undefined): Results<UserRecord> {
    const [user] = answer.results
    if (!user) return answer
    this.services.offlineService.setItem('userData', answer)
    if (user.uuid !== known?.uuid) this.services.offlineService.setItem('providerData', null)
    this.preferences.forgetSent(user.uuid)
    return answer
  }

  private stored<T>(key: string): Results<T> | null {
    return this.services.offlineService.getItem(key)
  }

  /** Nothing when the server gives no answer to go by. */
  private async ask<T>(url: string, params: Record<string, string>, isDispensable: boolean): Promise<Results<T> | null> {
    try {
      const timeout = isDispensable ? PATIENCE : undefined
      return (await this.services.http.get<Results<T>>(url, { params, timeout, withCredentials: true })).data
    } catch {
      return null // The caller falls back on what the device has, or says what is missing.
    }
  }
}
