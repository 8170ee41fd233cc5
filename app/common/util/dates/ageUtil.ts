import { DateUtil, type DateValue } from './dateUtil'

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
      [Math.floor(months / 12), 'y '],
      [months % 12, 'm '],
      [Math.round((age - months) * 30), 'd'],
    ] as const
    return parts.map(([count, unit]) => (count ? `${count}${unit}` : '')).join('')
  },
}
