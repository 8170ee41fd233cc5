import { DateUtil } from './dateUtil'

/** The calendar day that a text of the server begins with, whatever the time zones of server and device. */
export const calendarDay = (text: unknown): Date | undefined =>
  text ? (DateUtil.parse(String(text).slice(0, 10)) ?? undefined) : undefined
