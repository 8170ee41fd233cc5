import type { ServerOptions } from '../../sandbox/server'
import type { Hospital } from '../../sandbox/server/hospital/hospital'
import type { Browser, Window } from './browser'
import type { Ledger } from './ledger'

/** Whoever works on the device during one round. */
export interface Staff {
  /** Logs in on a browser that has just started, and answers a window with the device's services. */
  open(browser: Browser, clockAhead: number): Promise<Window>
  /** One turn of work, with one save or several. */
  work(window: Window): Promise<void>
  /** The same in a second window, at the same time, about other things. */
  workBeside(window: Window): Promise<void>
}

/** What differs between a soak of the services and one through the screens, on a tablet and in a browser app. */
export interface Way {
  readonly isTablet: boolean
  /** What the hospital serves beside its records. */
  readonly served: ServerOptions
  /**
   * Sets a device up: a browser app once, for each round to copy, a tablet in each round. Without this a round begins
   * with a new device.
   */
  readonly setUp?: (browser: Browser) => Promise<void>
  /** The pages push and pull by their own timer, and by the real clock. */
  readonly keepsOwnTime: boolean
  readonly mostTurnsInALife: number
  /** Between these lies the save, post or download of a life at which the browser is killed. */
  readonly killedBetween: readonly [first: number, last: number]
  /** Milliseconds between two runs of a window without screens, at most. */
  readonly betweenRuns: number
  staff(seed: number, ledger: Ledger, hospital: Hospital): Staff
}
