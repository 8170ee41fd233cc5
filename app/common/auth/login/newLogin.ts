import type { OfflineService } from '../../offline/offlineService'
import type { LoginInformation } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { Credentials } from './basicCredentials'
import { loginRecords } from './loginRecords'

interface Services {
  readonly constants: Pick<Constants, 'LoginInformation' | 'encryptionType'>
  readonly offlineService: OfflineService
}

const KEY = 'newLogin'

/**
 * A login that the server has answered, until its user is loaded. When the page is closed in between, the next one
 * completes the login.
 */
export class NewLogin {
  constructor(private readonly services: Services) {}

  get isUnderWay(): boolean {
    return this.login !== null
  }

  begin({ username, password }: Credentials): void {
    const { constants, offlineService } = this.services
    const digest = offlineService.isOfflineApp() && offlineService.encrypt(password, constants.encryptionType.SHA3)
    loginRecords(offlineService).setItem(KEY, { username, ...(digest && { password: digest }) })
  }

  /** From now on it is this user whom the device lets in without the server. */
  complete(): void {
    const { constants, offlineService } = this.services
    if (this.login && offlineService.isOfflineApp()) {
      const last = offlineService.getItem<Partial<LoginInformation>>(constants.LoginInformation)
      offlineService.setItem(constants.LoginInformation, { ...last, ...this.login })
    }
    this.forget()
  }

  forget(): void {
    loginRecords(this.services.offlineService).deleteItem(KEY)
  }

  private get login(): Partial<LoginInformation> | null {
    return loginRecords(this.services.offlineService).getItem(KEY)
  }
}
