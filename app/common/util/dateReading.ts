import dayjs, { type Dayjs } from 'dayjs'

/** A date-time, milliseconds since 1970, or an ISO 8601 text, which without an offset means local time. */
export type DateValue = Date | Dayjs | number | string | null | undefined

const ISO_TEXT =
  /^(?<year>\d{4})-?(?<month>\d{1,2})(?:-?(?<day>\d{1,2}))?(?:[T ](?<hour>\d{1,2}):?(?<minute>\d{2})(?::?(?<second>\d{2})(?:[.,](?<fraction>\d+))?)?\s*(?<offset>Z|[+-]\d{2}(?::?\d{2})?)?)?$/i
const INVALID = () => new Date(Number.NaN)

function offsetInMinutes(offset: string): number {
  const [, sign, hours, minutes] = /^([+-])(\d{2}):?(\d{2})?$/.exec(offset) ?? []
  return sign ? Number(`${sign}1`) * (Number(hours) * 60 + Number(minutes ?? 0)) : 0
}

/** Read by hand: the language takes "2016-03-05" as UTC, and finds dates in texts that hold none. */
function readText(text: string): Date {
  const parts = ISO_TEXT.exec(text.trim())?.groups
  if (!parts) return INVALID()
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = [
    parts.year,
    parts.month,
    parts.day ?? 1,
    parts.hour ?? 0,
    parts.minute ?? 0,
    parts.second ?? 0,
  ].map(Number)
  const milliseconds = Number((parts.fraction ?? '').slice(0, 3).padEnd(3, '0'))
  const calendarDay = new Date(Date.UTC(year, month - 1, day))
  const exists = calendarDay.getUTCMonth() === month - 1 && calendarDay.getUTCDate() === day && hour < 24 && minute < 60 && second < 60
  if (!exists) return INVALID()
  if (!parts.offset) return new Date(year, month - 1, day, hour, minute, second, milliseconds)
  return new Date(Date.UTC(year, month - 1, day, hour, minute - offsetInMinutes(parts.offset), second, milliseconds))
}

/** Always a date; an invalid one for an empty or unreadable value. */
export function read(value: DateValue): Date {
  if (!value) return INVALID()
  if (typeof value === 'string') return readText(value)
  return new Date(value.valueOf())
}

/** The date that a value means: none for an empty value, an invalid one for a text that cannot be read. */
export function parse(value: Date): Date
export function parse(value: DateValue): Date | null
export function parse(value: DateValue): Date | null {
  return value ? read(value) : null
}

/** The same as a value to go on formatting or comparing. */
export function parseDatetime(value: Date): Dayjs
export function parseDatetime(value: DateValue): Dayjs | null
export function parseDatetime(value: DateValue): Dayjs | null {
  return value ? dayjs(read(value)) : null
}

export const parseServerDateToDate = (text: string | null | undefined): Date | null => parse(text)

export const isInvalid = (value: unknown): boolean => String(value) === 'Invalid Date'

export const now = (): Date => new Date()

/** The start of the value's local day. */
export const getDate = (value: DateValue): Date => dayjs(read(value)).startOf('day').toDate()
export const today = (): Date => getDate(now())
export const endOfToday = (): Date => dayjs(now()).endOf('day').toDate()

export const getDateWithoutHours = (value: DateValue): number => getDate(value).getTime()
export const getDateTimeWithoutSeconds = (value: DateValue): number => dayjs(read(value)).startOf('minute').valueOf()
