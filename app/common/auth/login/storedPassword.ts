import type { OfflineService } from '../../offline/offlineService'
import type { LoginInformation } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { Clock } from '../../util/dates/clock'
import type { Credentials } from './basicCredentials'
import { type LoginRecords, loginRecords } from './loginRecords'

interface StoredPasswordServices {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'encryptionType'>
  readonly offlineService: OfflineService
}

/** For so long after a wrong password the server may refuse the right one too. */
const MAY_BE_LOCKED = 15 * 60_000

/** The digest that lets the last user in without the server, kept in step with what the server says. */
export class StoredPassword {
  private readonly records: LoginRecords

  constructor(private readonly services: StoredPasswordServices) {
    this.records = loginRecords(services.offlineService)
  }

  /** Where the stored user has logged in. */
  get locationUuid(): string | undefined {
    return this.login?.currentLocation?.uuid
  }

  /** Noted before the server is asked: it may count an attempt whose answer never comes. */
  tried(credentials: Credentials): void {
    const { clock, offlineService } = this.services
    if (this.isOf(credentials.username) && !offlineService.validateLoginInfo(credentials))
      this.records.setItem('lastWrongPassword', clock.now().getTime())
  }

  accepted({ username }: Credentials): void {
    if (this.isOf(username)) this.records.deleteItem('lastWrongPassword')
  }

  /** The server has said no to this name and password. */
  refused(credentials: Credentials): void {
    const { clock, offlineService } = this.services
    const since = clock.now().getTime() - (this.records.getItem<number>('lastWrongPassword') ?? 0)
    const mayBeLocked = since >= 0 && since < MAY_BE_LOCKED
    if (!mayBeLocked && offlineService.validateLoginInfo(credentials)) this.keep(undefined)
  }

  /** The last login, with the server or without it. */
  remember({ username, password }: Credentials, currentLocation: LoginInformation['currentLocation']): void {
    const { constants, offlineService } = this.services
    const digest = offlineService.encrypt(password, constants.encryptionType.SHA3)
    this.records.setItem('LoginInformation', { username, password: digest, currentLocation } satisfies LoginInformation)
  }

  forget(): void {
    this.records.deleteItem('LoginInformation')
  }

  changed(username: string | undefined, password: string): void {
    const { constants, offlineService } = this.services
    if (this.isOf(username)) this.keep(offlineService.encrypt(password, constants.encryptionType.SHA3))
  }

  private isOf(username: string | undefined): boolean {
    return username !== undefined && this.login?.username?.toLowerCase() === username.toLowerCase()
  }

  private get login(): Partial<LoginInformation> | null {
    return this.records.getItem('LoginInformation')
  }

  private keep(password: LoginInformation['password'] | undefined): void {
    this.records.setItem('LoginInformation', { ...this.login, password })
  }
}
