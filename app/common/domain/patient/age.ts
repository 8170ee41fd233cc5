import type { Clock } from '../../util/dates/clock'
import type { Count } from '../../util/dates/dateArithmetic'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'

/** An age as it is shown and typed: each part may be missing, and a field may hold it as text. */
export interface AgeRecord {
  readonly years?: Count
  readonly months?: Count
  readonly days?: Count
  isEmpty(): boolean
}

export class Age {
  constructor(private readonly services: { readonly clock: Clock }) {}

  create(years?: Count, months?: Count, days?: Count): AgeRecord {
    return { years, months, days, isEmpty: () => ![years, months, days].some(part => Number(part)) }
  }

  fromBirthDate(birthDate: DateValue): AgeRecord {
    const { years, months, days } = DateUtil.diffInYearsMonthsDays(birthDate, this.services.clock.now())
    return this.create(years, months, days)
  }

  /** The birth date that gives this age now, at this time of day. */
  calculateBirthDate({ years, months, days }: Omit<AgeRecord, 'isEmpty'>): Date {
    const afterYears = DateUtil.subtractYears(this.services.clock.now(), years)
    return DateUtil.subtractDays(DateUtil.subtractMonths(afterYears, months), days)
  }
}
