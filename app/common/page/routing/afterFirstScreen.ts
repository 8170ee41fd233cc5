import type { UIRouter } from '@uirouter/core'

/** Milliseconds in which a screen that has just opened loads what it shows. */
export const SCREEN_FIRST = 5000

/** For work that can wait: does it once, when the state has first been opened and painted. */
export function afterFirstScreen(router: UIRouter, state: string, work: () => void): void {
  // The first frame may come before the views are drawn.
  const afterPaint = () => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(work)))
  router.transitionService.onSuccess({ to: state }, () => void afterPaint(), { invokeLimit: 1 })
}
