import { otherLanguage } from '../language'
import { DateUtil, type DateValue } from './dateUtil'

/** A part of an age, such as "28 y". Other languages than English write it in their own short form. */
export function ageInUnit(count: number, unit: 'year' | 'month' | 'day', english: string): string {
  const language = otherLanguage()
  return language
    ? new Intl.NumberFormat(language, { style: 'unit', unit, unitDisplay: 'short' }).format(count)
    : `${count}${english}`
}

/** Ages as a fractional number of months, in which a month has 30 days. */
export const AgeUtil = {
  differenceInMonths(birthDate: DateValue, reference?: DateValue): number {
    const { years, months, days } = DateUtil.diffInYearsMonthsDays(birthDate, reference ?? DateUtil.now())
    return Math.round((years * 12 + months + days / 30) * 1000) / 1000
  },

  /** As the axes of graphs show it: 25.5 is "2y 1m 15d". */
  monthsToAgeString(age: number): string {
    const months = Math.floor(age)
    const parts = [
      [Math.floor(months / 12), 'year', 'y '],
      [months % 12, 'month', 'm '],
      [Math.round((age - months) * 30), 'day', 'd'],
    ] as const
    return parts
      .flatMap(([count, unit, english]) => (count ? [ageInUnit(count, unit, english)] : []))
      .join(otherLanguage() ? ' ' : '')
  },
}
