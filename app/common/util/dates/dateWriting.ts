import dayjs from 'dayjs'
import es from 'dayjs/locale/es.js'
import fr from 'dayjs/locale/fr.js'
import ptBr from 'dayjs/locale/pt-br.js'
import advancedFormat from 'dayjs/plugin/advancedFormat.js'
import { otherLanguage } from '../language'
import { calendarDayText } from './calendarDay'
import { type DateValue, isInvalid, read } from './dateReading'

dayjs.extend(advancedFormat)
for (const locale of [es, fr, ptBr]) dayjs.locale(locale, undefined, true)

/** A date always gives a text; other values may be empty, which gives none. */
type TextOf<V> = V extends Date ? string : string | null

const write = <V extends DateValue>(value: V, pattern: string) =>
  (value ? dayjs(read(value)).format(pattern) : null) as TextOf<V>
const writer =
  (pattern: string) =>
  <V extends DateValue>(value: V) =>
    write(value, pattern)

export const getDateTimeInSpecifiedFormat = write
/** For the server, and to compare days. */
export const getDateWithoutTime = writer('YYYY-MM-DD')
export const parseLongDateToServerFormat = writer('YYYY-MM-DDTHH:mm:ss.SSS')

export function getISOString(value: DateValue): string | null {
  const date = read(value)
  return isInvalid(date) ? null : date.toISOString()
}

const NUMBER_TEXT = /^\s*-?\d+(\.\d+)?\s*$/

const inPageLanguage = (date: Date) => dayjs(date).locale(otherLanguage()?.toLowerCase() ?? 'en')

/** What people see. Numbers in texts are milliseconds; a text that holds no date is shown as it is. */
function display<V extends DateValue>(value: V, pattern: string): TextOf<V> {
  const given = typeof value === 'string' && NUMBER_TEXT.test(value) ? Number(value) : value
  if (!given) return null as TextOf<V>
  const date = read(given)
  return (isInvalid(date) ? String(given) : inPageLanguage(date).format(pattern)) as TextOf<V>
}

/** As a layout of the hospital wants it. */
export const formatDateByPattern = display

/** The other languages count the hours to 24. */
const clock = (english = 'h:mm a') => (otherLanguage() ? 'HH:mm' : english)

export const formatDateWithTime = <V extends DateValue>(value: V) => display(value, `DD MMM YY ${clock()}`)
export const formatDateWithoutTime = <V extends DateValue>(value: V) => display(value, 'DD MMM YY')
/** In English with the whole year, such as 5-Mar-2017. */
export const formatCalendarDate = <V extends DateValue>(value: V) =>
  display(value, otherLanguage() ? 'DD MMM YY' : 'D-MMM-YYYY')
/** Below a time axis, such as "5 Mar17". */
export const formatAxisDate = <V extends DateValue>(value: V) =>
  display(value, otherLanguage() ? 'D MMM YY' : 'D MMMYY')
export const formatTime = <V extends DateValue>(value: V, english?: string) => display(value, clock(english))
/** With the names of weekday and month. */
export function formatDateInWords(value: DateValue): string | null {
  const language = otherLanguage()
  return language && value
    ? new Intl.DateTimeFormat(language, { dateStyle: 'full', timeStyle: 'medium' }).format(read(value))
    : write(value, 'dddd, MMMM Do YYYY, HH:mm:ss')
}
export const getDateInMonthsAndYears = <V extends DateValue>(value: V, pattern = 'MMM YY') => display(value, pattern)

const EXACT_TEXT = /^\d{4}-\d{2}-\d{2}(T\d{2}:\d{2}:\d{2}\.\d{3}(Z|[+-]\d{2}:?\d{2}))?$/

/** For values that may be anything: only a text that is exactly a server's date is written as one. */
export function formatDateInStrictMode<T>(value: T): T | string {
  if (typeof value !== 'string' || !EXACT_TEXT.test(value)) return value
  // The server writes a calendar day as its own midnight.
  return display(value.includes('T00:00:00.000') ? calendarDayText(value) : value, 'DD MMM YY') ?? value
}
