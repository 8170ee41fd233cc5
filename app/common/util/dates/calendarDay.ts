import { parse } from './dateReading'

/** The calendar day with which a text of the server begins, as the server writes it. Any other text stays whole. */
export const calendarDayText = (text: unknown): string | undefined =>
  text ? String(text).replace(/^(\d{4}-\d\d-\d\d).*/, '$1') : undefined

/** The same as a date of this device, whatever the time zones of both. */
export const calendarDay = (text: unknown): Date | undefined => parse(calendarDayText(text)) ?? undefined
