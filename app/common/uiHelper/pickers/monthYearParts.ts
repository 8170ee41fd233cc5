import { DateUtil } from '../../util/dates/dateUtil'

/** `month` is 0 for January. */
interface MonthYearParts {
  readonly month: number | null
  readonly year: number | null
}

const INVALID_DATE = 'Invalid Date'

export function readMonthYear(text: string | null | undefined): MonthYearParts {
  const date = text ? DateUtil.parse(text) : null
  if (!date || Number.isNaN(date.getTime())) return { month: null, year: null }
  return { month: date.getMonth(), year: date.getFullYear() }
}

/** Stored records write the month without a leading zero. */
export function writeMonthYear({ month, year }: MonthYearParts): string {
  if (month !== null && year !== null) return `${year}-${month + 1}-01`
  return month === null && year === null ? '' : INVALID_DATE
}

/** The years on offer, the latest first. */
export function yearList(today: Date, minYear?: number, maxYear?: number): readonly number[] {
  const last = maxYear || today.getFullYear() + 5
  const first = minYear || today.getFullYear() - 15
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => last - index)
}
