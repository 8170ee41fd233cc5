import type { HomeServices } from './homeServices'

/** One step of what a state waits for: it begins when the one named in `after` is over. */
export const step = (token: string, after: string | null, run: (services: HomeServices) => unknown) => ({
  token,
  deps: ['services', ...(after ? [after] : [])],
  resolveFn: run,
})
