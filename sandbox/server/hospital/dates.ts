const offsetMinutes = 330

/** The server's own time. */
export const clock = { now: () => new Date() }

/** Does something as it was done at that moment. */
export function backAt<T>(moment: Date, act: () => T): T {
  const { now } = clock
  clock.now = () => moment
  try {
    return act()
  } finally {
    clock.now = now
  }
}

/** A moment as the database keeps it, and as the dates of drug orders are answered. */
export const wholeSecond = (moment: Date | number): number => Math.floor(Number(moment) / 1000) * 1000

/**
 * A moment as the server writes it: in its own time zone and with an offset without a colon. Its database keeps whole
 * seconds.
 */
export function serverDate(moment: Date | number): string {
  return new Date(wholeSecond(moment) + offsetMinutes * 60_000).toISOString().replace('Z', '+0530')
}

/** Reads what clients send: texts with or without a colon in the offset, milliseconds, or nothing. */
export function momentOf(value: unknown): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined
  const moment = new Date(typeof value === 'string' ? value.replace(/([+-]\d\d)(\d\d)$/, '$1:$2') : Number(value))
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

export const day = 24 * 60 * 60 * 1000
