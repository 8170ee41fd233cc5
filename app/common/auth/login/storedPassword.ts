import type { OfflineService } from '../../offline/offlineService'
import type { LoginInformation } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { Clock } from '../../util/dates/clock'
import type { Credentials } from './basicCredentials'

interface StoredPasswordServices {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'LoginInformation' | 'encryptionType'>
  readonly offlineService: OfflineService
}

const LAST_WRONG = 'lastWrongPassword'
/** For so long after a wrong password the server may refuse the right one too. */
const MAY_BE_LOCKED = 15 * 60_000

/** The digest that lets the last user in without the server, kept in step with what the server says. */
export class StoredPassword {
  constructor(private readonly services: StoredPasswordServices) {}

  /** Where the stored user has logged in. */
  get locationUuid(): string | undefined {
    return this.login?.currentLocation?.uuid
  }

  /** Noted before the server is asked: it may count an attempt whose answer never comes. */
  tried(credentials: Credentials): void {
    const { clock, offlineService } = this.services
    if (this.isOf(credentials.username) && !offlineService.validateLoginInfo(credentials))
      offlineService.setItem(LAST_WRONG, clock.now().getTime())
  }

  accepted({ username }: Credentials): void {
    if (this.isOf(username)) this.services.offlineService.deleteItem(LAST_WRONG)
  }

  /** The server has said no to this name and password. */
  refused(credentials: Credentials): void {
    const { clock, offlineService } = this.services
    const since = clock.now().getTime() - (offlineService.getItem<number>(LAST_WRONG) ?? 0)
    const mayBeLocked = since >= 0 && since < MAY_BE_LOCKED
    if (!mayBeLocked && offlineService.validateLoginInfo(credentials)) this.keep(undefined)
  }

  changed(username: string | undefined, password: string): void {
    const { constants, offlineService } = this.services
    if (this.isOf(username)) this.keep(offlineService.encrypt(password, constants.encryptionType.SHA3))
  }

  private isOf(username: string | undefined): boolean {
    return username !== undefined && this.login?.username?.toLowerCase() === username.toLowerCase()
  }

  private get login(): Partial<LoginInformation> | null {
    return this.services.offlineService.getItem(this.services.constants.LoginInformation)
  }

  private keep(password: LoginInformation['password'] | undefined): void {
    this.services.offlineService.setItem(this.services.constants.LoginInformation, { ...this.login, password })
  }
}
