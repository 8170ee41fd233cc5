import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

const units = [
  { unit: 'years', key: 'CLINICAL_YEARS_TRANSLATION_KEY' },
  { unit: 'months', key: 'CLINICAL_MONTHS_TRANSLATION_KEY' },
  { unit: 'days', key: 'CLINICAL_DAYS_TRANSLATION_KEY' },
] as const

/** The years, months and days of somebody's age today that are not zero, each with the key of its word. */
export function ageParts(birthDate: DateValue) {
  if (!birthDate) return []
  const age = DateUtil.diffInYearsMonthsDays(birthDate, DateUtil.now())
  return units.map(part => ({ ...part, count: age[part.unit] })).filter(({ count }) => count)
}
