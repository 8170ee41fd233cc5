import type { Registrations } from '../page/createPage'
import type { PageSession } from '../page/session'
import { Authenticator } from './authenticator'
import { SessionService } from './sessionService'
import type { User } from './user'
import { UserService } from './userService'

/** The login and the user, on every page. */
export interface AuthServices {
  readonly authenticator: Authenticator
  readonly session: PageSession<User>
  readonly sessionService: SessionService
  readonly userService: UserService
}

export const authServices = {
  authenticator: Authenticator,
  sessionService: SessionService,
  userService: UserService,
} satisfies Registrations
