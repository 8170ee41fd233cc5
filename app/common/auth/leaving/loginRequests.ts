import { when } from 'mobx'
import type { OfflineService } from '../../offline/offlineService'
import type { KeyValueStorage } from '../../page/browser/storage'
import type { MessagingService } from '../../page/messages/messages'
import type { PageEvents } from '../../page/pageEvents'
import type { Navigation } from '../../page/routing/navigation'
import type { PageSession } from '../../page/session'
import { pause } from '../../util/calls/pause'
import { shareCall } from '../../util/calls/shareCall'
import type { SessionService } from '../sessionService'

export const LOGIN_PAGE = '../home/index.html#/login'
/** Names, for this tab, the text by which the login says why the person is there. Who was not logged in needs none. */
export const LOGIN_REQUIRED = 'loginRequired'
export const SESSION_ENDED = 'LOGIN_LABEL_SESSION_ENDED'

interface Services {
  readonly messagingService: Pick<MessagingService, 'showMessage' | 'withdraw'>
  readonly navigation: Pick<Navigation, 'openPage'>
  readonly offlineService: Pick<OfflineService, 'isOfflineApp'>
  readonly pageEvents: PageEvents
  readonly pageStorage: KeyValueStorage
  readonly session: PageSession
  readonly sessionService: Pick<SessionService, 'endLogin' | 'hasLogin' | 'isLoginOver' | 'isLoginUnheard'>
}

/**
 * Told by the address, which is there before the screen: a request of the opening screen must not open it again and
 * again.
 */
const isAtLogin = () => /^#\/login(\?|$)/.test(window.location.hash)

/** What is under way, such as a caller that hears of the same failure, ends first and may begin new edits. */
const workAtHand = () => pause()

/** Takes the person to the login when the server asks for one: at once, or on a device as soon as nothing is unsaved. */
export function answerLoginRequests({
  messagingService,
  navigation,
  offlineService,
  pageEvents,
  pageStorage,
  session,
  sessionService,
}: Services): () => void {
  const isDevice = offlineService.isOfflineApp()
  // Whoever has logged in without the server works on when it is back. What waits goes out after the next login.
  const mayGoOn = () =>
    isDevice && session.currentUser !== null && !sessionService.isLoginOver && sessionService.isLoginUnheard
  const savesAtServer = () => !isDevice || session.unsavedAtServer
  // A device has no other window in which to log in.
  const adviceAtServer = isDevice ? 'LOGIN_NEEDED_TO_SAVE_AT_SERVER_KEY' : 'LOGIN_NEEDED_FOR_SAVE_KEY'
  const advise = () => {
    const advice = savesAtServer() ? adviceAtServer : 'LOGIN_NEEDED_AFTER_SAVE_KEY'
    messagingService.showMessage('error', advice)
    return advice
  }
  let hadLogin = false
  const answer = shareCall(async () => {
    await workAtHand()
    while (session.unsaved) {
      const advice = advise()
      await when(() => !session.unsaved)
      messagingService.withdraw('error', advice)
      await workAtHand()
    }
    // The same person may have logged in again in another window.
    if (sessionService.hasLogin) return
    if (hadLogin) pageStorage.setItem(LOGIN_REQUIRED, SESSION_ENDED)
    navigation.openPage(LOGIN_PAGE)
  })

  return pageEvents.on('event:auth-loginRequired', () => {
    // Whoever logs in there is asked already, and has nothing to do with those who work in other windows.
    if (isAtLogin()) return
    if (mayGoOn()) return messagingService.showMessage('caution', 'LOGIN_NEEDED_AT_SERVER_KEY')
    hadLogin = sessionService.endLogin() || hadLogin
    // Each save takes the earlier messages away, and fails for the same reason.
    if (savesAtServer() && session.unsaved) advise()
    void answer()
  })
}
