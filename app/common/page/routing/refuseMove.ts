import type { Transition, UIRouter } from '@uirouter/core'

/**
 * What a hook answers to keep the person here. After Back the router would write the address that stays over the earlier
 * entry, and the way back would be lost.
 */
export function refuseMove({ globals, stateService, urlService }: UIRouter, move: Transition): false {
  if (move.originalTransition().options().source === 'url')
    urlService.url(stateService.href(globals.current, globals.params).replace(/^#/, ''))
  return false
}
