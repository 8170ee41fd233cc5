/** What a date holds of which only a part is typed. Taken for none, it would void what was saved. */
export const HALF_DATE = 'Incomplete Date'

interface DateTimeParts {
  readonly date: string
  readonly time: string
}

const twoDigits = (part: number) => String(part).padStart(2, '0')

/** The calendar day where the tablet is. */
export const dayOf = (date: Date): string =>
  `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`

const timeOf = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

/** The server and scripts may give a point in time in place of what the fields hold. */
function momentOf(value: unknown): Date | undefined {
  const isMoment =
    value instanceof Date || typeof value === 'number' || (typeof value === 'string' && value.includes('T'))
  const moment = isMoment ? new Date(value) : undefined
  return moment && !Number.isNaN(moment.getTime()) ? moment : undefined
}

/** The texts of the date and the time field. */
export function splitDateTime(value: unknown): DateTimeParts {
  const moment = momentOf(value)
  if (moment) return { date: dayOf(moment), time: timeOf(moment) }
  const [first = '', time = ''] = typeof value === 'string' ? value.split(' ') : []
  // A time that stands alone loses the blank before it when the form is closed.
  return first.includes(':') ? { date: '', time: first } : { date: first, time }
}

/** Keeps a half that stands alone; nothing when both are empty. */
export const joinDateTime = ({ date, time }: DateTimeParts): string | undefined =>
  date || time ? `${date} ${time}` : undefined
