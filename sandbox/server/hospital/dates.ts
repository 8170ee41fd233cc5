const offsetMinutes = 330

/** The server's own time. */
export const clock = { now: () => new Date() }

/** A moment as the server writes it: in its own time zone, with milliseconds and an offset without a colon. */
export function serverDate(moment: Date | number): string {
  return new Date(Number(moment) + offsetMinutes * 60_000).toISOString().replace('Z', '+0530')
}

/** Reads what clients send: texts with or without a colon in the offset, milliseconds, or nothing. */
export function momentOf(value: unknown): Date | undefined {
  if (value === null || value === undefined || value === '') return undefined
  const moment = new Date(typeof value === 'string' ? value.replace(/([+-]\d\d)(\d\d)$/, '$1:$2') : Number(value))
  return Number.isNaN(moment.getTime()) ? undefined : moment
}

export const day = 24 * 60 * 60 * 1000
