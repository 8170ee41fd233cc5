import { isUnreadable } from '../../../../../common/ui/numbers/typedNumbers'
import '../../mapper/valueMappers'
import { valueMapperStore } from '../../registry'
import type { ControlRecord } from '../ControlRecord'
import { dayOf, HALF_DATE, joinDateTime, splitDateTime } from '../dateTime'
import { kindOf } from '../kinds'
import { isSameValue, withValue } from '../values'

/** "24.20" keeps its last digit. */
function asNumber(value: unknown): unknown {
  if (typeof value === 'string' && !isUnreadable(value)) return value.trim() || undefined
  return (typeof value === 'number' || typeof value === 'string') && Number.isFinite(Number(value))
    ? Number(value)
    : undefined
}

/** Only what the date and the time field can show. */
function fieldsOf(value: unknown) {
  const { date, time } = splitDateTime(value)
  const isDay = /^\d{4}-\d\d-\d\d$/.test(date) && dayOf(new Date(`${date}T12:00`)) === date
  return { date: isDay ? date : '', time: /^([01]\d|2[0-3]):[0-5]\d/.test(time) ? time : '' }
}

/** A control with several answers gives scripts a list of their texts. */
function asText(value: unknown): unknown {
  if (value instanceof Date) return joinDateTime(fieldsOf(value))
  if (Array.isArray(value)) return value.join(', ')
  return typeof value === 'object' ? undefined : value
}

/** By datatype: what a script writes becomes what the control shows, so that nothing else is saved. */
const asShown: Readonly<Record<string, (value: unknown) => unknown>> = {
  numeric: asNumber,
  date: value => fieldsOf(value).date || undefined,
  datetime: value => joinDateTime(fieldsOf(value)),
  text: asText,
}

const datatypeOf = ({ control }: ControlRecord) => (control ? kindOf(control) : '')

/** What is typed and is no number or date yet counts as nothing: a script would make 6 of "6,5". */
export function readValue(record: ControlRecord): unknown {
  const { control, value } = record
  if (datatypeOf(record) === 'numeric' && isUnreadable(value.value)) return undefined
  if (value.value === HALF_DATE) return undefined
  const mapper = valueMapperStore.getMapper(control)
  return control && mapper ? mapper.getValue(control, value.value) : value.value
}

/** Takes a value in the form in which it is stored. */
export function storeValue(record: ControlRecord, value: unknown): ControlRecord {
  const shown = asShown[datatypeOf(record)]
  const stored = shown ? shown(value) : value
  const isSame = [value, stored].some(given => !(given instanceof Date) && isSameValue(record.value.value, given))
  return isSame ? record : withValue(record, stored)
}

/** Takes a value in the form in which scripts read it. */
export function writeValue(record: ControlRecord, value: unknown): ControlRecord {
  const { control } = record
  const mapper = valueMapperStore.getMapper(control)
  return storeValue(record, control && mapper ? mapper.setValue(control, value) : value)
}
