import { when } from 'mobx'
import type { MessagingService } from '../page/messages'
import type { Navigation } from '../page/navigation'
import type { PageEvents } from '../page/pageEvents'
import type { PageSession } from '../page/session'

export const LOGIN_PAGE = '../home/index.html#/login'

interface Services {
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly navigation: Navigation
  readonly pageEvents: PageEvents
  readonly session: PageSession
}

/** Takes the person to the login when the server asks for one: at once, or as soon as nothing is unsaved any more. */
export function answerLoginRequests({ messagingService, navigation, pageEvents, session }: Services): () => void {
  let isAnswering = false

  async function answer() {
    if (isAnswering || navigation.current === 'login') return
    isAnswering = true
    if (session.unsaved) messagingService.showMessage('error', 'LOGIN_NEEDED_AFTER_SAVE_KEY')
    // What is under way, such as a caller that hears of the same failure, ends first and may begin new edits.
    do {
      await when(() => !session.unsaved)
      await new Promise(resolve => setTimeout(resolve))
    } while (session.unsaved)
    isAnswering = false
    if (navigation.current !== 'login') navigation.openPage(LOGIN_PAGE)
  }

  return pageEvents.on('event:auth-loginRequired', () => void answer())
}
