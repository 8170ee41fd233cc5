export interface DateTimeParts {
  readonly date: string
  readonly time: string
}

const twoDigits = (part: number) => String(part).padStart(2, '0')
/** The calendar day where the tablet is. */
export const dayOf = (date: Date): string => `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
const timeOf = (date: Date) => date.toTimeString().slice(0, 5)

/** The texts of the date and the time field. What forms store has a blank between them; what the server gives is a point in time. */
export function splitDateTime(value: unknown): DateTimeParts {
  const text = typeof value === 'string' ? value : ''
  const moment = text.includes('T') ? new Date(text) : undefined
  if (moment && !Number.isNaN(moment.getTime())) return { date: dayOf(moment), time: timeOf(moment) }
  const [date = '', time = ''] = text.split(' ')
  return { date, time }
}

/** Keeps a half that stands alone; nothing when both are empty. */
export const joinDateTime = ({ date, time }: DateTimeParts): string | undefined => (date || time ? `${date} ${time}` : undefined)
