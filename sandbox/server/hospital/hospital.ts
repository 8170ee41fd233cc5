import type { OneTimePassword } from '../routes/session'
import { type Account, newAccounts } from './accounts'
import { newProperties } from './properties'

/** Everything that the server keeps while it runs. */
export class Hospital {
  readonly accounts = newAccounts()
  readonly properties = newProperties()
  readonly sessions = new Map<string, Account>()
  readonly oneTimePasswords = new Map<string, OneTimePassword>()

  /** Ends everybody's session, as a server does when it starts again or after a long pause. */
  endSessions(): void {
    this.sessions.clear()
  }

  expireOneTimePasswords(): void {
    for (const code of this.oneTimePasswords.values()) code.expired = true
  }
}
