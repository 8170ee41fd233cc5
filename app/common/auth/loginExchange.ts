import type { OfflineService } from '../offline/offlineService'
import { failureStatus, type Http, type HttpAnswer } from '../page/http'
import type { Constants } from '../util/constants'
import { basicCredentials } from './basicCredentials'
import { SessionFailure } from './sessionFailure'

export interface Credentials {
  readonly username: string
  readonly password: string
  readonly oneTimePassword?: string
}

/** What the server says of a session. The last good one is kept, so that the next login can do without the server. */
export interface SessionAnswer {
  readonly authenticated: boolean
  readonly [field: string]: unknown
}

/** The name and password are right, and the server wants a one-time password beside them. */
export interface SecondStep {
  readonly firstFactAuthorization: true
}

export const WRONG_LOGIN = 'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'

const oneTimePasswordFailures: Readonly<Record<number, string>> = {
  401: 'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY',
  410: 'LOGIN_LABEL_OTP_EXPIRED',
  429: 'LOGIN_LABEL_MAX_FAILED_ATTEMPTS',
}

interface Services {
  readonly constants: Pick<Constants, 'RESTWS_V1' | 'offlineErrorMessages'>
  readonly http: Http
  readonly offlineService: OfflineService
}

/** Asks the server for a session, and the device where the server gives no answer. */
export class LoginExchange {
  constructor(private readonly services: Services) {}

  get storedAnswer(): SessionAnswer | null {
    return this.services.offlineService.getItem('authenticationResponse')
  }

  async begin(credentials: Credentials): Promise<{ readonly answer: SessionAnswer | SecondStep; readonly isFromServer: boolean }> {
    const { http, constants } = this.services
    try {
      await http.delete(this.address, { withCredentials: true })
    } catch (failure) {
      const isServerDown = Math.floor((failureStatus(failure) ?? 0) / 100) === 5
      return this.withoutServer(credentials, isServerDown ? constants.offlineErrorMessages.openmrsServerDownError : undefined)
    }
    try {
      return { answer: await this.logIn(credentials), isFromServer: true }
    } catch (failure) {
      const refusal = oneTimePasswordFailures[failureStatus(failure) ?? 0]
      if (refusal) throw new SessionFailure(refusal)
      return this.withoutServer(credentials)
    }
  }

  resendOneTimePassword({ username, password }: Credentials): Promise<HttpAnswer> {
    return this.ask(`${this.address}&resendOTP=true`, basicCredentials(username, password))
  }

  private get address(): string {
    return `${this.services.constants.RESTWS_V1}/session?v=custom:(uuid)`
  }

  private ask(address: string, authorization: string): Promise<HttpAnswer<SessionAnswer>> {
    return this.services.http.get(address, { headers: { Authorization: authorization }, withCredentials: true })
  }

  private async logIn({ username, password, oneTimePassword }: Credentials): Promise<SessionAnswer | SecondStep> {
    const { status, data } = await this.ask(this.address, basicCredentials(username, password, oneTimePassword))
    if (status === 204) return { firstFactAuthorization: true }
    if (data.authenticated === true) this.services.offlineService.setItem('authenticationResponse', data)
    return data
  }

  /** The last login on this device may be repeated while the server gives no answer. */
  private withoutServer(credentials: Credentials, refusal?: string) {
    const answer = this.storedAnswer
    if (answer && this.services.offlineService.validateLoginInfo(credentials)) return { answer, isFromServer: false }
    throw new SessionFailure(refusal ?? (answer ? WRONG_LOGIN : this.services.constants.offlineErrorMessages.networkErrorForFirstTimeLogin))
  }
}
