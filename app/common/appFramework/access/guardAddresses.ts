import type { Transition } from '@uirouter/core'
import { isScreen, targetOf } from '../../page/routing/targetOf'
import type { PageServices } from '../../page/services'
import type { AppDescriptor } from '../appDescriptor'
import type { Extension } from '../extension'
import type { RuntimeServices } from '../runtimeServices'

type Services = Pick<PageServices, 'messagingService' | 'navigation' | 'router'> &
  Pick<RuntimeServices, 'appService' | 'offlineService' | 'pageAccess'>

interface Links {
  /** Where an extension leads within this page, as a route; nothing for any other extension. */
  routeOf(extension: Extension): string | undefined
  /** Parameters that tell two screens of one state apart. */
  readonly own?: readonly string[]
  /** The state that opens in the place of a first screen, where there is no launcher. */
  readonly first?: string
  /** Whether the address names another file of extensions than the usual one, which may not even exist. */
  namesFile?(move: Transition): boolean
}

/** A screen opens for whoever may use one of the extensions that lead there, or for anybody if none does. */
export function guardAddresses(services: Services, { routeOf, own = [], first, namesFile }: Links): void {
  const { appService, messagingService, navigation, offlineService, pageAccess, router } = services

  /** Told first by what leads to this very screen, or else by what leads to another of the same state. */
  function isOfferedBy(descriptor: AppDescriptor | null, move: Transition): boolean | undefined {
    const leadsTo = (names: readonly string[]) => (extension: Extension) => {
      const route = routeOf(extension)
      return route !== undefined && isScreen(targetOf(router, route), move.to().name, move.params(), names)
    }
    return descriptor?.offersOneOf(leadsTo(own)) ?? descriptor?.offersOneOf(leadsTo([]))
  }

  async function mayOpen(move: Transition): Promise<boolean> {
    const descriptor = appService.getAppDescriptor()
    const answer = isOfferedBy(descriptor, move)
    if (answer !== undefined || !descriptor || !namesFile?.(move)) return answer ?? true
    // Such a name opens nothing more.
    return isOfferedBy(await appService.extensionsOf(descriptor.contextPath), move) ?? true
  }

  router.transitionService.onFinish({}, async move => {
    // The page itself leads on only from what the person may do.
    const isFromAddress = move.originalTransition().options().source === 'url'
    if (!isFromAddress || (await mayOpen(move))) return true
    if (!navigation.current && offlineService.isOfflineApp()) return pageAccess.leadAway()
    messagingService.showMessage('error', 'NOT_ALLOWED_KEY')
    return !navigation.current && first
      ? router.stateService.target(first, { configName: move.params().configName })
      : false
  })
}
