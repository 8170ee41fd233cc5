import dayjs, { type Dayjs } from 'dayjs'
import { clock } from './clock'

/** A date-time, milliseconds since 1970, or an ISO 8601 text, which without an offset means local time. */
export type DateValue = Date | Dayjs | number | string | null | undefined

const ISO_TEXT =
  /^(?=\d{4}-|\d{8}(?!\d))(?<year>\d{4})-?(?<month>\d{1,2})(?:-?(?<day>\d{1,2}))?(?:[T ](?<hour>\d{1,2}):?(?<minute>\d{2})(?::?(?<second>\d{2})(?:[.,](?<fraction>\d+))?)?\s*(?<offset>Z|[+-]\d{2}(?::?\d{2})?)?)?$/i
const INVALID = () => new Date(Number.NaN)
const twoDigits = (digits: string) => digits.padStart(2, '0')

function offsetInMinutes(offset: string): number {
  const [, sign, hours, minutes] = /^([+-])(\d{2}):?(\d{2})?$/.exec(offset) ?? []
  return sign ? Number(`${sign}1`) * (Number(hours) * 60 + Number(minutes ?? 0)) : 0
}

/**
 * Spelt out in full before the language reads it, which takes "2016-03-05" as UTC, and finds dates in texts that hold
 * none.
 */
function readText(text: string): Date {
  const parts = ISO_TEXT.exec(text.trim())?.groups
  if (!parts) return INVALID()
  const { year, month = '', day = '1', hour = '0', minute = '00', second = '00', fraction = '', offset } = parts
  const fields = `${year}-${twoDigits(month)}-${twoDigits(day)}T${twoDigits(hour)}:${minute}:${second}.${fraction.padEnd(3, '0').slice(0, 3)}`
  const inUtc = new Date(`${fields}Z`)
  // The language takes 30 February for a day in March.
  if (inUtc.getUTCDate() !== Number(day)) return INVALID()
  return offset ? new Date(inUtc.getTime() - offsetInMinutes(offset) * 60_000) : new Date(fields)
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

/** Making a text of a date looks up the name of the time zone, which is slow. */
export const isInvalid = (value: unknown): boolean =>
  value instanceof Date ? Number.isNaN(value.getTime()) : String(value) === 'Invalid Date'

export const now = (): Date => clock.now()

/** The start of the value's local day. */
export const getDate = (value: DateValue): Date => dayjs(read(value)).startOf('day').toDate()
export const today = (): Date => getDate(now())
export const endOfToday = (): Date => dayjs(now()).endOf('day').toDate()

export const getDateWithoutHours = (value: DateValue): number => getDate(value).getTime()

/**
 * Counted back: a time that is set, in the hour that comes twice when the clock goes back, always lands in the first.
 */
export function getDateTimeWithoutSeconds(value: DateValue): number {
  const date = read(value)
  return date.getTime() - date.getSeconds() * 1000 - date.getMilliseconds()
}
