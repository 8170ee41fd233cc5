import type { CookieStore } from '../../page/browser/cookies'
import type { LoginInformation, UserRecord } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import { type LoginStorage, loginRecords } from './loginRecords'

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Constants
  readonly offlineService: LoginStorage
}

/**
 * The login that this page works under. All windows share the cookies, so a logout or a login in another one changes
 * them: this page goes on with the location, the day and the provider acted for that it had.
 */
export class PageLogin {
  private own: { readonly loginName: string; readonly user: UserRecord } | undefined

  constructor(private readonly services: Services) {}

  /** Who is logged in at this moment, in whatever window. */
  get loginName(): string | undefined {
    return this.services.$zanvikCookieStore.get(this.services.constants.currentUser)
  }

  get user(): UserRecord | undefined {
    return this.own?.user
  }

  /** The user whom this page has loaded is no longer the one who is logged in. */
  get isOver(): boolean {
    return this.own !== undefined && this.own.loginName.toLowerCase() !== this.loginName?.toLowerCase()
  }

  /** Whose records a device opens next. The user may have logged in elsewhere in another window. */
  private get lastPlace(): string | undefined {
    const login = loginRecords(this.services.offlineService).getItem<Partial<LoginInformation>>('LoginInformation')
    return login?.currentLocation?.uuid
  }

  begin(loginName: string, user: UserRecord): void {
    const { $zanvikCookieStore, constants } = this.services
    const held = {
      [constants.locationCookieName]: 7,
      [constants.retrospectiveEntryEncounterDateCookieName]: 1,
      [constants.grantProviderAccessDataCookieName]: 1,
    }
    const place = this.lastPlace
    if (!this.own)
      $zanvikCookieStore.hold(
        held,
        () => !this.isOver,
        () => this.lastPlace === place,
      )
    this.own = { loginName, user }
  }

  /** For a login or logout on this page itself. */
  end(): void {
    this.own = undefined
    this.services.$zanvikCookieStore.release()
  }
}
