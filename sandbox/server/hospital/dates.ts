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

/** In the one form that the language reads alike everywhere; a text without an offset is in UTC. */
const inFull = (text: string) => text.replace(/([+-]\d\d)(\d\d)$/, '$1:$2').replace(/(T[\d:.]+)$/, '$1Z')

/** Reads what clients send: texts with or without a colon in the offset, milliseconds, or nothing. */
export function momentOf(value: unknown): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined
  const moment = new Date(typeof value === 'string' ? inFull(value) : Number(value))
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

export const day = 24 * 60 * 60 * 1000
