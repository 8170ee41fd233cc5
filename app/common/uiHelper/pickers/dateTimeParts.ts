import { DateUtil } from '../../util/dates/dateUtil'

interface DateTimeParts {
  readonly date: string
  readonly time: string
}

const INVALID_DATETIME = 'Invalid Datetime'
const EMPTY: DateTimeParts = { date: '', time: '' }

/** The stored text as native date and time inputs take it. */
export function readDateTime(text: string | null | undefined): DateTimeParts {
  const date = text ? DateUtil.parse(text) : null
  if (!date || Number.isNaN(date.getTime())) return EMPTY
  return {
    date: DateUtil.getDateTimeInSpecifiedFormat(date, 'YYYY-MM-DD') ?? '',
    time: DateUtil.getDateTimeInSpecifiedFormat(date, 'HH:mm') ?? '',
  }
}

/** Half a date-time is no value: validation finds the marker. */
export function writeDateTime({ date, time }: DateTimeParts): string {
  if (date && time) return `${date} ${time}`
  return date || time ? INVALID_DATETIME : ''
}
