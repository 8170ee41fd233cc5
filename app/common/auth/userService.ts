import { type Http, type HttpAnswer, HttpFailure } from '../page/http/http'
import type { PageSession } from '../page/session'
import type { Results } from '../records/common'
import type { ProviderRecord, UserRecord } from '../records/user'
import type { Constants } from '../util/constants/constants'
import { type LoginRecords, type LoginStorage, loginRecords } from './login/loginRecords'
import { type UserRecords, withUserName } from './login/previousUser'
import { Preferences } from './preferences'
import { SessionFailure } from './sessionFailure'
import { timeLimit } from './timeLimit'
import type { User } from './user'

const REPRESENTATION = 'custom:(username,uuid,person:(uuid),privileges:(name,retired),userProperties)'

interface Asking {
  /** Ask the server even though the device has the record, which then serves only when no answer comes. */
  readonly anew?: boolean
}

interface Services {
  readonly constants: Pick<Constants, 'userUrl' | 'providerUrl' | 'passwordPolicyUrl'>
  readonly http: Http
  readonly offlineService: LoginStorage
  readonly session: PageSession<User>
}

/** The name in "17-4 - Asha Rawal-Dhami": the identifier stands in front, and both may hold hyphens. */
function providerName({ display }: ProviderRecord): string | undefined {
  const [, name] = /\s-\s(.*)/.exec(display ?? '') ?? /-([^-]*)/.exec(display ?? '') ?? []
  return name?.trim()
}

export const isActive = ({ retired }: ProviderRecord) => !retired || retired === 'false'

/**
 * Nothing for a user who has no provider. The first is the one in whose name everything is recorded, so those that the
 * hospital has given up come last.
 */
function withName(answer: Results<ProviderRecord>): Results<ProviderRecord> | null {
  const [provider, ...others] = answer.results.toSorted((one, other) => Number(isActive(other)) - Number(isActive(one)))
  return provider ? { ...answer, results: [{ ...provider, name: providerName(provider) }, ...others] } : null
}

/** The records of the user and the provider: the server's after a login, the device's from then on. */
export class UserService {
  readonly preferences: Preferences
  private readonly records: LoginRecords

  constructor(private readonly services: Services) {
    this.preferences = new Preferences(services)
    this.records = loginRecords(services.offlineService)
  }

  async getUser(username: string, { anew }: Asking = {}): Promise<Results<UserRecord>> {
    const stored = this.stored<UserRecord>('userData')
    const known = stored?.results[0]
    if (stored && known?.username === username && !anew) return stored
    const own = known?.username?.toLowerCase() === username.toLowerCase() ? stored : null
    const answer = await this.ask<UserRecord>(
      this.services.constants.userUrl,
      { username, v: REPRESENTATION },
      timeLimit(own !== null),
    )
    if (answer) return this.storeUser({ results: answer.results.map(user => withUserName(user, username)) }, known)
    if (own) return own
    throw new SessionFailure('Unable to get user data')
  }

  /** Of the user whom `getUser` has answered last. */
  async getProviderForUser(uuid: string, { anew }: Asking = {}): Promise<Results<ProviderRecord>> {
    const stored = this.stored<ProviderRecord>('providerData')
    if (stored && !anew) return stored
    const answer = await this.ask<ProviderRecord>(
      this.services.constants.providerUrl,
      { user: uuid },
      timeLimit(stored !== null),
    )
    const providers = answer ? withName(answer) : stored
    this.records.setItem('providerData', providers)
    if (providers) return providers
    throw new SessionFailure('UNABLE_TO_GET_PROVIDER_DATA')
  }

  /** Makes a user's records the stored ones again: somebody who was turned away may have left theirs behind. */
  restore({ user, providers }: UserRecords): void {
    this.records.setItem('userData', { results: [user] })
    this.records.setItem('providerData', providers)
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
    return this.services.http.get(this.services.constants.passwordPolicyUrl)
  }

  private storeUser(answer: Results<UserRecord>, known: UserRecord | undefined): Results<UserRecord> {
    const [user] = answer.results
    if (!user) return answer
    if (user.uuid !== known?.uuid) this.records.setItem('providerData', null)
    this.records.setItem('userData', answer)
    this.preferences.forgetSent(user.uuid)
    return answer
  }

  private stored<T>(key: 'userData' | 'providerData'): Results<T> | null {
    const answer = this.records.getItem<Results<T>>(key)
    return Array.isArray(answer?.results) ? answer : null
  }

  /**
   * Nothing when the server gives no answer to go by: the caller falls back on what the device has, or says what is
   * missing.
   */
  private async ask<T>(url: string, params: Record<string, string>, timeout: number): Promise<Results<T> | null> {
    try {
      const { data } = await this.services.http.get<Results<T> | null>(url, {
        params,
        timeout,
        fresh: true,
      })
      return Array.isArray(data?.results) ? data : null
    } catch (failure) {
      if (failure instanceof HttpFailure) return null
      throw failure
    }
  }
}
