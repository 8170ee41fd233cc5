import type { OfflineService } from '../../offline/offlineService'
import {
  failureStatus,
  type Http,
  type HttpAnswer,
  HttpFailure,
  type RequestOptions,
  WRONG_ANSWER,
} from '../../page/http/http'
import { whileLocked } from '../../util/calls/locks'
import { shareCall } from '../../util/calls/shareCall'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import { SessionFailure } from '../sessionFailure'
import { timeLimit } from '../timeLimit'
import { basicCredentials, type Credentials } from './basicCredentials'
import { loginRecords, noteSession } from './loginRecords'
import type { StoredPassword } from './storedPassword'

/** What the server says of a session. The last good one is kept, so that the next login can do without the server. */
export interface SessionAnswer {
  readonly authenticated: boolean
  readonly [field: string]: unknown
}

/** The name and password are right, and the server wants a one-time password beside them. */
export interface SecondStep {
  readonly firstFactAuthorization: true
}

interface Outcome {
  readonly answer: SessionAnswer | SecondStep
  readonly isFromServer: boolean
}

const STORED_ANSWER = 'authenticationResponse'
const WRONG_LOGIN = 'LOGIN_LABEL_LOGIN_ERROR_MESSAGE_KEY'

const oneTimePasswordFailures: Readonly<Record<number, string>> = {
  401: 'LOGIN_LABEL_WRONG_OTP_MESSAGE_KEY',
  410: 'LOGIN_LABEL_OTP_EXPIRED',
  429: 'LOGIN_LABEL_MAX_FAILED_ATTEMPTS',
}

/** Nobody waits for it, or would know what to do about a failure. */
const IN_PASSING = { timeout: 2000, expected: [401, 403, 404, 500] }

interface Services {
  readonly constants: Pick<Constants, 'RESTWS_V1' | 'offlineErrorMessages'>
  readonly http: Http
  readonly offlineService: OfflineService
}

/** Asks the server for a session, and the device where the server gives no answer. */
export class LoginExchange {
  constructor(
    private readonly services: Services,
    private readonly storedPassword: StoredPassword,
  ) {}

  get storedAnswer(): SessionAnswer | null {
    return loginRecords(this.services.offlineService).getItem(STORED_ANSWER)
  }

  /** Ends the server's previous session and begins a new one. Fails with a `SessionFailure`. */
  async createSession(credentials: Credentials): Promise<Outcome> {
    this.storedPassword.tried(credentials)
    const timeout = timeLimit(this.acceptedAnswer(credentials) !== null)
    try {
      await this.deleteSession({ timeout })
    } catch (failure) {
      const isServerDown = Math.floor((failureStatus(failure) ?? 0) / 100) === 5
      return this.withoutServer(
        credentials,
        isServerDown ? this.services.constants.offlineErrorMessages.openmrsServerDownError : this.refusal,
      )
    }
    try {
      return { answer: this.take(await this.ask(this.address, credentials, timeout), credentials), isFromServer: true }
    } catch (failure) {
      if (!(failure instanceof HttpFailure)) throw failure
      const wrongCode = oneTimePasswordFailures[failure.status]
      if (wrongCode) throw new SessionFailure(wrongCode)
      return this.withoutServer(credentials, this.refusal)
    }
  }

  /** Never fails: a session that cannot be ended now ends before the next request. */
  async endSession(isDue?: () => boolean): Promise<void> {
    await this.deleteSession(IN_PASSING, isDue).catch(failure =>
      diagnosticLog('The session at the server could not be ended', failure),
    )
  }

  resendOneTimePassword(username: string, password: string): Promise<HttpAnswer> {
    return this.ask(`${this.address}&resendOTP=true`, { username, password })
  }

  /** Whether the server still knows who is asking. Never fails: without an answer it doesn't. */
  readonly hasSession = shareCall(
    (): Promise<boolean> =>
      this.services.http
        .get<SessionAnswer | null>(this.address, {
          ...IN_PASSING,
          timeout: timeLimit(true),
          fresh: true,
          underAnySession: true,
        })
        .then(
          ({ data }) => data?.authenticated === true,
          () => false,
        ),
  )

  private get address(): string {
    return `${this.services.constants.RESTWS_V1}/session?v=custom:(uuid)`
  }

  /** What a person is told whom the server did not hear and the device does not know. */
  private get refusal(): string {
    return this.storedAnswer ? WRONG_LOGIN : this.services.constants.offlineErrorMessages.networkErrorForFirstTimeLogin
  }

  /**
   * Fails like any request. A login waits for one under way, in whatever window, whose late answer would be taken for the
   * end of its own. What waits for that of a login may no longer be due.
   */
  deleteSession(options: RequestOptions = {}, isDue = () => true): Promise<void> {
    return whileLocked('Zanvik end of session', 'exclusive', async () => {
      if (!isDue()) return
      await this.services.http.delete(this.address, { timeout: timeLimit(true), ...options, underAnySession: true })
      noteSession(this.services.offlineService, '')
    })
  }

  private ask(
    address: string,
    credentials: Credentials,
    timeout = timeLimit(false),
  ): Promise<HttpAnswer<SessionAnswer | null>> {
    const headers = { Authorization: basicCredentials(credentials) }
    return this.services.http.get(address, { headers, fresh: true, timeout })
  }

  private take(
    { status, data }: HttpAnswer<SessionAnswer | null>,
    credentials: Credentials,
  ): SessionAnswer | SecondStep {
    if (status === 204) return { firstFactAuthorization: true }
    // Something between device and server has answered, and nobody has looked at the password.
    if (typeof data?.authenticated !== 'boolean') throw new HttpFailure(WRONG_ANSWER, data, this.address)
    if (data?.authenticated === false && !credentials.oneTimePassword) this.storedPassword.refused(credentials)
    if (data?.authenticated !== true) throw new SessionFailure(WRONG_LOGIN)
    // Whoever reads the session's identifier can act as this user: it stays in the server's cookie, where scripts don't
    // see it.
    const { sessionId: _, ...answer } = data
    this.storedPassword.accepted(credentials)
    loginRecords(this.services.offlineService).setItem(STORED_ANSWER, answer)
    noteSession(this.services.offlineService, credentials.username)
    return answer
  }

  /** The last login on this device may be repeated while the server gives no answer. */
  private acceptedAnswer(credentials: Credentials): SessionAnswer | null {
    const { offlineService } = this.services
    return offlineService.isOfflineApp() && offlineService.validateLoginInfo(credentials) ? this.storedAnswer : null
  }

  private withoutServer(credentials: Credentials, refusal: string): Outcome {
    const answer = this.acceptedAnswer(credentials)
    if (!answer) throw new SessionFailure(refusal, true)
    return { answer, isFromServer: false }
  }
}
