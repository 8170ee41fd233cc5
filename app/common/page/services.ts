import type { UIRouterReact } from '@uirouter/react'
import { asFunction } from 'awilix'
import { buildConstants, type Constants } from '../util/constants'
import { type Clock, SystemClock } from './clock'
import { CookieStore } from './cookies'
import type { Registrations } from './createPage'
import { Http } from './http'
import { MessagingService } from './messages'
import { type Navigation, RouterNavigation } from './navigation'
import { PageEvents } from './pageEvents'
import { Scripts } from './scripts'
import { PageSession } from './session'
import { routerService } from './startPage'
import type { KeyValueStorage } from './storage'
import { RandomUuids, type Uuids } from './uuids'

/** What every page starts with. */
export interface PageServices {
  readonly $zanvikCookieStore: CookieStore
  readonly clock: Clock
  readonly constants: Constants
  readonly http: Http
  readonly messagingService: MessagingService
  readonly navigation: Navigation
  readonly pageEvents: PageEvents
  readonly pageStorage: KeyValueStorage
  readonly router: UIRouterReact
  readonly scripts: Scripts
  readonly session: PageSession
  readonly storage: KeyValueStorage
  readonly uuids: Uuids
}

export const pageServices = {
  $zanvikCookieStore: CookieStore,
  clock: SystemClock,
  constants: asFunction(({ storage }: { storage: KeyValueStorage }) => buildConstants(storage)).singleton(),
  http: Http,
  messagingService: MessagingService,
  navigation: RouterNavigation,
  pageEvents: PageEvents,
  pageStorage: asFunction(() => window.sessionStorage).singleton(),
  router: routerService,
  scripts: Scripts,
  session: PageSession,
  storage: asFunction(() => window.localStorage).singleton(),
  uuids: RandomUuids,
} satisfies Registrations
