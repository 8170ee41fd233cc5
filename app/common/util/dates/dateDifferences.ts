import dayjs from 'dayjs'
import { type DateValue, parse, read } from './dateReading'

const DAY = 24 * 60 * 60 * 1000

/** Days since 1970 on the local calendar, whatever hours a change of the clock adds or takes. */
const calendarDay = (value: DateValue) => {
  const date = read(value)
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY
}

export const isSameDate = (first: DateValue, second: DateValue): boolean => calendarDay(first) === calendarDay(second)
export const isSameDateTime = (first: DateValue, second: DateValue): boolean =>
  read(first).getTime() === read(second).getTime()
export const isBeforeDate = (first: DateValue, second: DateValue): boolean => read(first) < read(second)

/** Whole periods of 24 hours, rounded down; an empty value counts as 1970. */
export const diffInDays = (from: DateValue, to: DateValue): number =>
  Math.floor((Number(parse(to)) - Number(parse(from))) / DAY)
export const diffInDaysRegardlessOfTime = (from: DateValue, to: DateValue): number =>
  calendarDay(to) - calendarDay(from)
/** The reference day is day 1. */
export const getDayNumber = (reference: DateValue, value: DateValue): number =>
  diffInDaysRegardlessOfTime(reference, value) + 1

export const diffInMinutes = (from: DateValue, to: DateValue): number => dayjs(read(to)).diff(read(from), 'minute')
/** The first minus the second: lists are sorted by it. */
export const diffInSeconds = (first: DateValue, second: DateValue): number =>
  dayjs(read(first)).diff(read(second), 'second')

export interface Period {
  readonly years: number
  readonly months: number
  readonly days: number
}

/**
 * Ages are told this way. A month that is not over lends as many days as the month of `from` has, February as many as
 * in the year of `to`.
 */
export function diffInYearsMonthsDays(from: DateValue, to: DateValue): Period {
  const [start, end] = [read(from), read(to)]
  const isMonthOver = start.getDate() <= end.getDate()
  const months =
    (end.getFullYear() - start.getFullYear()) * 12 + end.getMonth() - start.getMonth() - (isMonthOver ? 0 : 1)
  return {
    years: Math.floor(months / 12),
    months: ((months % 12) + 12) % 12,
    days:
      end.getDate() -
      start.getDate() +
      (isMonthOver ? 0 : new Date(end.getFullYear(), start.getMonth() + 1, 0).getDate()),
  }
}
