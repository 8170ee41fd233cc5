import type { UIRouterReact } from '@uirouter/react'
import { asFunction, asValue } from 'awilix'
import { buildConstants, type Constants } from '../util/constants/constants'
import { type Clock, clock } from '../util/dates/clock'
import { CookieStore } from './browser/cookies'
import type { KeyValueStorage } from './browser/storage'
import { RandomUuids, type Uuids } from './browser/uuids'
import { ConfigFaults } from './configFaults'
import type { Registrations } from './createPage'
import { Http } from './http/http'
import { MessagingService } from './messages/messages'
import { PageEvents } from './pageEvents'
import { type Navigation, RouterNavigation } from './routing/navigation'
import { routerService } from './routing/startPage'
import { Scripts } from './scripts/scripts'
import { PageSession } from './session'

/** What every page starts with. */
export interface PageServices {
  readonly $zanvikCookieStore: CookieStore
  readonly clock: Clock
  readonly configFaults: ConfigFaults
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
  clock: asValue(clock),
  configFaults: ConfigFaults,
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
