import type { UIRouter } from '@uirouter/core'

/** Milliseconds in which a screen that has just opened loads what it shows. */
export const SCREEN_FIRST = 5000

const nextFrame = () => new Promise(requestAnimationFrame)
/** A screen that is not drawn by then shows none of its own. */
const MOST_FRAMES = 60

/** A busy device draws the views some frames after the router has opened them. */
async function screenStands(): Promise<void> {
  for (let frame = 0; frame < MOST_FRAMES && !document.querySelector('main'); frame++) await nextFrame()
  await nextFrame()
}

/** For work that can wait: does it once, when the state has first been opened and painted. */
export function afterFirstScreen(router: UIRouter, state: string, work: () => void): void {
  const afterPaint = () => void screenStands().then(() => setTimeout(work))
  router.transitionService.onSuccess({ to: state }, afterPaint, { invokeLimit: 1 })
}
