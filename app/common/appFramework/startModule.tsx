import type { ReactStateDeclaration } from '@uirouter/react'
import type { ComponentType, ReactNode } from 'react'
import { answerLoginRequests } from '../auth/loginRequests'
import type { Page } from '../page/createPage'
import { ErrorBoundary } from '../page/errorBoundary'
import { reportHttpFailures } from '../page/httpErrors'
import { guardLinks } from '../page/links'
import { MessagesArea } from '../page/messagesArea'
import type { PageServices } from '../page/services'
import { startPage } from '../page/startPage'
import type { RuntimeServices } from './runtimeServices'

interface ScreenModule {
  /** Names the page's texts and its configuration: "home", "clinical", "registration" or "offline". */
  readonly app: string
  readonly states: readonly ReactStateDeclaration[]
  readonly otherwise: string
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

/** Starts a page: failures are told, logins asked for, and the first screen opens with its texts in the chosen language. */
export async function startModule<S extends PageServices & RuntimeServices>(page: Page<S>, { app, states, otherwise, Dialogs }: ScreenModule): Promise<void> {
  const { services } = page
  services.exceptionHandler.watch()
  reportHttpFailures(services)
  answerLoginRequests(services)
  guardLinks()
  // The server leaves out what would make the browser ask for a login in a window of its own.
  if (app !== 'offline') services.http.pageHeaders['Disable-WWW-Authenticate'] = 'true'
  // A page without scripts still has most of its screens.
  await Promise.all([services.$zanvikTranslate.init({ app, shouldMerge: true }), services.scripts.ready().catch(reportError)])
  startPage(page, { states, otherwise, frame: frameWith(Dialogs) })
}
