import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { otherLanguage } from '../../util/language'

const units = [
  { unit: 'years', one: 'year', key: 'CLINICAL_YEARS_TRANSLATION_KEY' },
  { unit: 'months', one: 'month', key: 'CLINICAL_MONTHS_TRANSLATION_KEY' },
  { unit: 'days', one: 'day', key: 'CLINICAL_DAYS_TRANSLATION_KEY' },
] as const

/**
 * The years, months and days of somebody's age today that are not zero, each with the key of its word. Who was born today
 * is of no days: without any part the age would read as unknown.
 */
export function ageParts(birthDate: DateValue) {
  if (!birthDate) return []
  const age = DateUtil.diffInYearsMonthsDays(birthDate, DateUtil.now())
  const parts = units.map(part => ({ ...part, count: age[part.unit] }))
  const told = parts.filter(({ count }) => count)
  return told.length > 0 ? told : parts.slice(-1)
}

interface CountedUnit {
  readonly count: number
  /** The unit's English name, for one of it. */
  readonly one: string
  readonly key: string
}

/** The word for a part of an age or of a duration. English has one for all numbers; other languages tell one day from several. */
export function unitWord({ count, one, key }: CountedUnit, translate: (key: string) => string): string {
  const language = otherLanguage()
  if (!language || count !== 1) return translate(key)
  const parts = new Intl.NumberFormat(language, { style: 'unit', unit: one, unitDisplay: 'long' }).formatToParts(1)
  return parts.find(({ type }) => type === 'unit')?.value ?? translate(key)
}
