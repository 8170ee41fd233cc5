import type { Browser } from './browser'

/** Does it when it is called for the n-th time. */
export function atCall(number: number, action: () => unknown): () => unknown {
  let left = number
  return () => --left === 0 && action()
}

/**
 * The end of one activity is the end of the browser, and so of the others. They must have ended before the next life
 * begins.
 */
export async function untilOneEnds(browser: Browser, activities: readonly Promise<unknown>[]): Promise<void> {
  await browser.untilKilled(Promise.race(activities))
  await browser.kill()
  await Promise.allSettled(activities)
}
