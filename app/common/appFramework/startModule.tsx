import type { ComponentType, ReactNode } from 'react'
import { loadAfreshOnReturn } from '../auth/leaving/loadAfreshOnReturn'
import { answerLoginRequests } from '../auth/leaving/loginRequests'
import { watchLogin } from '../auth/leaving/watchLogin'
import { limitContent } from '../page/contentPolicy'
import type { Page } from '../page/createPage'
import { ErrorBoundary } from '../page/errorBoundary'
import { reportHttpFailures } from '../page/http/httpErrors'
import { MessagesArea } from '../page/messages/messagesArea'
import { guardLinks } from '../page/routing/links'
import { type PageScreens, startPage } from '../page/routing/startPage'
import type { PageServices } from '../page/services'
import type { RuntimeServices } from './runtimeServices'

interface ScreenModule extends Omit<PageScreens, 'frame'> {
  /** Names the page's texts and its configuration: "home", "clinical", "registration" or "offline". */
  readonly app: string
  /** Drawn beside every screen of the page, such as the dialog that offers an update. */
  readonly Dialogs?: ComponentType
}

const frameWith = (Dialogs?: ComponentType) => (screen: ReactNode) => (
  <>
    <MessagesArea />
    <ErrorBoundary>{screen}</ErrorBoundary>
    {Dialogs && <Dialogs />}
  </>
)

/**
 * Starts a page: failures are told, logins asked for, and the first screen opens with its texts in the chosen language.
 */
export async function startModule<S extends PageServices & RuntimeServices>(
  page: Page<S>,
  { app, Dialogs, ...screens }: ScreenModule,
): Promise<void> {
  const { services } = page
  limitContent(services.constants.hostURL)
  reportHttpFailures(services)
  answerLoginRequests(services)
  watchLogin(services)
  guardLinks()
  loadAfreshOnReturn(services)
  // The setup page runs before there is a store to keep exceptions in, and tells of failures on a screen of its own.
  if (app !== 'offline') {
    services.exceptionHandler.watch()
    // The server leaves out what would make the browser ask for a login in a window of its own.
    services.http.pageHeaders['Disable-WWW-Authenticate'] = 'true'
  }
  await services.$zanvikTranslate.init({ app, shouldMerge: true })
  startPage(page, { ...screens, frame: frameWith(Dialogs) })
}
