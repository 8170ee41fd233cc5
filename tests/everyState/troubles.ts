/** The two ways in which a server fails to answer. */
import type { Route } from '@playwright/test'
import { SERVER_PATHS } from '../steps'
import type { Tour } from './tour'

export interface Trouble {
  readonly name: string
  /** It meets all requests, or spares the app's own files. Answers what ends it. */
  begin(tour: Tour, reach: 'all' | 'records'): Promise<() => unknown>
}

export const GONE: Trouble = {
  name: 'server gone',
  async begin({ sandbox: { server } }, reach) {
    for (const request of reach === 'all' ? ['*'] : SERVER_PATHS) server.faults.add({ request, cut: true })
    return () => server.faults.clear()
  },
}

/** Held in the browser: at the sandbox they would use up the connections by which files and the tablet's shell come. */
async function holdRecords({ page }: Tour): Promise<() => unknown> {
  const held: Route[] = []
  await page.context().route(new RegExp(SERVER_PATHS.join('|').replaceAll('*', '')), route => void held.push(route))
  return async () => {
    await Promise.allSettled(held.map(route => route.abort()))
    await page.context().unrouteAll()
  }
}

/**
 * Milliseconds by which the clock is moved at a time: one leap must not use up what a print's frame has for loading.
 */
const LEAP = 5000

export const SILENT: Trouble = {
  name: 'server silent',
  async begin(tour, reach) {
    const { page, sandbox } = tour
    // Before these are drawn a page waits for files of its own, which do come, and a device for nothing else.
    const drawn = page.locator(`body:not(:has(iframe)) ${tour.isOnDevice ? 'main' : '.messages'}`)
    tour.meanwhile = async () => (await drawn.count()) > 0 && page.clock.fastForward(LEAP)
    const release = reach === 'all' ? sandbox.server.faults.hold('*') : await holdRecords(tour)
    return () => {
      tour.meanwhile = async () => {}
      return release()
    }
  },
}
