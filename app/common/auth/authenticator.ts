import type { PageEvents } from '../page/pageEvents'
import { SessionFailure } from './sessionFailure'
import type { SessionService } from './sessionService'

interface Services {
  readonly pageEvents: PageEvents
  readonly sessionService: Pick<SessionService, 'get'>
}

/** Guards a page: its first state opens only on a device where somebody has logged in. */
export class Authenticator {
  constructor(private readonly services: Services) {}

  async authenticateUser(): Promise<void> {
    const { data } = await this.services.sessionService.get()
    if (data?.authenticated === true) return
    this.services.pageEvents.emit('event:auth-loginRequired')
    throw new SessionFailure('User not authenticated')
  }
}
