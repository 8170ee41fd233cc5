import dayjs, { type ManipulateType } from 'dayjs'
import { type DateValue, getDate, read } from './dateReading'

/** A number, or a text that a field holds; anything else counts as 0. */
export type Count = number | string | null | undefined

const toNumber = (count: Count) => Number(count) || 0
const shift = (unit: ManipulateType, direction: 1 | -1) => (value: DateValue, count: Count) => {
  const steps = direction * toNumber(count)
  return steps ? dayjs(read(value)).add(steps, unit).toDate() : read(value)
}

export const addSeconds = shift('second', 1)
export const subtractSeconds = shift('second', -1)
export const addMinutes = (value: DateValue, count: Count) => addSeconds(value, (Number(count) || 0) * 60)
export const addDays = shift('day', 1)
export const subtractDays = shift('day', -1)
/** A day past the end of the month becomes its last. */
export const addMonths = shift('month', 1)
export const subtractMonths = shift('month', -1)
export const addYears = shift('year', 1)
export const subtractYears = shift('year', -1)

/** Unlike `addMonths`, a day past the end of the month rolls over into the next. */
export function getEndDateFromDuration(value: DateValue, count: Count, unit: string): Date {
  const from = read(value)
  const added = (to: string) => (to === unit ? Number(count) || 0 : 0)
  return new Date(
    from.getFullYear(),
    from.getMonth() + added('Months'),
    from.getDate() + added('Days') + 7 * added('Weeks'),
    from.getHours() + added('Hours'),
  )
}

const unitsInMinutes = {
  Years: 365 * 24 * 60,
  Months: 30 * 24 * 60,
  Weeks: 7 * 24 * 60,
  Days: 24 * 60,
  Hours: 60,
  Minutes: 1,
}

export type DurationUnit = keyof typeof unitsInMinutes

export interface Duration {
  readonly value?: number
  readonly unitName?: DurationUnit
  readonly unitValueInMinutes?: number
  readonly allUnits: Readonly<Record<DurationUnit, number>>
}

/** The duration in the largest unit that it is a whole number of; none for 0 and for durations that no unit divides. */
export function convertToUnits(minutes: number | null | undefined): Duration {
  const units = Object.entries(unitsInMinutes) as [DurationUnit, number][]
  const fitting = minutes ? units.find(([, length]) => length <= minutes && minutes % length === 0) : undefined
  if (!fitting || !minutes) return { allUnits: unitsInMinutes }
  const [unitName, unitValueInMinutes] = fitting
  return { value: minutes / unitValueInMinutes, unitName, unitValueInMinutes, allUnits: unitsInMinutes }
}

/** Every day from the first to the last, counted from 1. */
export function createDays(start: DateValue, end: DateValue): { readonly dayNumber: number; readonly date: Date }[] {
  const days = []
  const last = getDate(end)
  for (let date = getDate(start); date <= last; date = getDate(addDays(date, 1)))
    days.push({ dayNumber: days.length + 1, date })
  return days
}
