import type { OfflineService } from '../../offline/offlineService'
import type { LoginInformation } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { Credentials } from './basicCredentials'
import { type LoginRecords, loginRecords } from './loginRecords'

interface Services {
  readonly constants: Pick<Constants, 'encryptionType'>
  readonly offlineService: OfflineService
}

/**
 * A login that the server has answered, until its user is loaded. When the page is closed in between, the next one
 * completes the login.
 */
export class NewLogin {
  private readonly records: LoginRecords

  constructor(private readonly services: Services) {
    this.records = loginRecords(services.offlineService)
  }

  get isUnderWay(): boolean {
    return this.login !== null
  }

  begin({ username, password }: Credentials, currentLocation?: LoginInformation['currentLocation']): void {
    const { constants, offlineService } = this.services
    const digest = offlineService.isOfflineApp() && offlineService.encrypt(password, constants.encryptionType.SHA3)
    this.records.setItem('newLogin', { username, currentLocation, ...(digest && { password: digest }) })
  }

  /** From now on it is this user whom the device lets in without the server, and whose patient database it opens. */
  complete(): void {
    if (this.login && this.services.offlineService.isOfflineApp()) {
      const last = this.records.getItem<Partial<LoginInformation>>('LoginInformation')
      this.records.setItem('LoginInformation', { ...last, ...this.login })
    }
    this.forget()
  }

  forget(): void {
    this.records.deleteItem('newLogin')
  }

  private get login(): Partial<LoginInformation> | null {
    return this.records.getItem('newLogin')
  }
}
