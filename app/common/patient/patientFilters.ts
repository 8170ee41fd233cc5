import type { Configurations } from '../appFramework/configurations'
import type { AgeRecord } from '../domain/patient/age'
import { ageParts, unitWord } from '../domain/patient/ageParts'
import type { Translation } from '../page/translation'
import { ageInUnit } from '../util/dates/ageUtil'
import { DateUtil, type DateValue } from '../util/dates/dateUtil'

export interface PatientFilterSources {
  readonly $zanvikTranslate: Translation
  readonly configurations: Pick<Configurations, 'genderMap'>
}

/** An age in its largest unit. */
function age({ years, months, days }: Omit<AgeRecord, 'isEmpty'>): string {
  if (Number(years)) return ageInUnit(Number(years), 'year', ' y')
  return Number(months) ? ageInUnit(Number(months), 'month', ' m') : ageInUnit(Number(days ?? 0), 'day', ' d')
}

/** How a patient's gender and age are shown, by the names that the implementation's layouts use too. */
export const patientFilters = ({ $zanvikTranslate, configurations }: PatientFilterSources) => ({
  gender: (code?: string | null) =>
    code ? configurations.genderMap()[code.toUpperCase()] : $zanvikTranslate.translate('Unknown'),
  // The clinical page knows whole years, of an infant 0.
  age: (value?: Omit<AgeRecord, 'isEmpty'> | number | null) => {
    if (typeof value === 'number') return ageInUnit(value, 'year', ' y')
    return value ? age(value) : ''
  },
  dateToAge: (birthDate: DateValue, referenceDate?: DateValue) =>
    birthDate ? age(DateUtil.diffInYearsMonthsDays(birthDate, referenceDate || DateUtil.now())) : '',
  birthDateToAgeText: (birthDate: DateValue) =>
    ageParts(birthDate)
      .map(part => `${part.count} ${unitWord(part, key => $zanvikTranslate.translate(key))} `)
      .join(''),
})
