import type { Translation } from '../../page/translation'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { withDecimalSign } from '../../util/text/decimalSign'
import { unitWord } from '../patient/ageParts'

interface Question {
  readonly dataType?: unknown
  readonly units?: unknown
  readonly lowNormal?: unknown
  readonly hiNormal?: unknown
}

interface Answered {
  readonly value?: unknown
  readonly type?: unknown
  readonly concept?: object | null
}

/** Some services tell a measurement only by its unit or its range. */
function isMeasured({ dataType, units, lowNormal, hiNormal }: Question): boolean {
  return dataType ? dataType === 'Numeric' : Boolean(units) || [lowNormal, hiNormal].some(Number.isFinite)
}

/**
 * A recorded date or measurement as people read it, whether it comes as a number or as a text: every screen asks here. Any
 * other value stays as it is, above all what somebody has typed.
 */
export function writtenValue({ value, type, concept }: Answered, showsMonth = false): unknown {
  const question: Question = concept ?? {}
  const isOf = (kind: string) => type === kind || question.dataType === kind
  if (isOf('Datetime')) return DateUtil.formatDateWithTime(value as DateValue) ?? ''
  const month = showsMonth && DateUtil.getDateInMonthsAndYears(value as DateValue)
  if (month) return month
  if (isOf('Date')) return DateUtil.formatDateWithoutTime(value as DateValue) ?? ''
  return typeof value === 'number' || isOf('Numeric') || isMeasured(question) ? withDecimalSign(value) : value
}

/** The same for a result or a limit that is known to be a measurement. */
export const measurementText = (value: unknown): string => String(writtenValue({ value, type: 'Numeric' }))

/** How long a finding has lasted, such as "since 3 Days"; nothing for a duration that no unit divides. */
export function sinceText(minutes: unknown, translate?: Translation['translate']): string {
  const { value: count, unitName: unit } = DateUtil.convertToUnits(Number(minutes))
  if (!count || !unit) return ''
  if (!translate) return `since ${count} ${unit}`
  const one = unit.toLowerCase().slice(0, -1)
  return translate('since {{count}} {{unit}}', { count, unit: unitWord({ count, one, key: unit }, translate) })
}
