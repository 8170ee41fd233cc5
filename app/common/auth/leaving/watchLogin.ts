import type { PageEvents } from '../../page/pageEvents'
import type { SessionService } from '../sessionService'

interface Services {
  readonly pageEvents: PageEvents
  readonly sessionService: Pick<SessionService, 'isLoginOver'>
}

/** Packaged pages are not told when a cookie changes. */
const LOOK_EVERY = 1000

/** Asks for a login, once, when the page's user has logged out in another window or somebody else has logged in. */
export function watchLogin({ pageEvents, sessionService }: Services): () => void {
  let wasOver = false
  const look = () => {
    const isOver = sessionService.isLoginOver
    if (isOver && !wasOver) pageEvents.emit('event:auth-loginRequired')
    wasOver = isOver
  }
  const timer = setInterval(look, LOOK_EVERY)
  // Timers hardly run in a window that is out of sight.
  document.addEventListener('visibilitychange', look)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', look)
  }
}
