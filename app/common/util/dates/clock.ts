export interface Clock {
  now(): Date
}

/** The one source of the current time: `DateUtil` reads it, and it is every page's `clock`. Tests set it here. */
export const clock: Clock = { now: () => new Date() }
