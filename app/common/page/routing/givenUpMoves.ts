import { RejectType, type StateRule, type Transition, type UIRouter } from '@uirouter/core'

/** Before everything else that happens at the start of a move. */
const FIRST = { priority: 3000 }

const staysHere = (move: Transition) =>
  move.error().type === RejectType.IGNORED && move.entering().length + move.exiting().length === 0

/**
 * Hears of a move that is overtaken by another, or taken back, as by the browser's Back. The router itself ends such a
 * move only when all that it has asked for has come or failed, and then tells of that failure like any other.
 */
export function onMoveGivenUp({ transitionService }: UIRouter, hear: (move: Transition) => void): () => void {
  let latest: Transition | undefined
  const replace = (next?: Transition) => {
    if (latest && latest.success === undefined) hear(latest)
    latest = next
  }
  const ends = [
    transitionService.onStart({}, replace, FIRST),
    transitionService.onError({}, move => void (staysHere(move) && replace())),
  ]
  return () => {
    for (const end of ends) end()
  }
}

/**
 * When a quick Forward returns to the open screen, the router lets the move go on that Back has begun: the screen would
 * change, and its address stay. So that move is given up.
 */
export function stayOnReturn({ globals, stateService, urlService }: UIRouter): void {
  urlService.onChange(() => {
    const isFromAddress = globals.transition?.originalTransition().options().source === 'url'
    if (!isFromAddress || !globals.current.name) return
    const found = urlService.match(urlService.parts())
    const { state = '' } = (found?.rule ?? {}) as Partial<StateRule>
    if (stateService.href(state, found?.match) !== stateService.href(globals.current, globals.params)) return
    // Or the next Back would count as the move that is given up.
    globals.transition = null as never
    void stateService.go(globals.current, globals.params)
  })
}
