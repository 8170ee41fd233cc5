import { DateUtil, type DateValue } from '../util/dates/dateUtil'
import { answerText } from './obs/observation'
import { writtenValue } from './obs/writtenValue'

/** What is read of an observation to show its value. */
interface ShownObservation {
  readonly concept?: { readonly dataType?: unknown; readonly [field: string]: unknown } | null
  readonly type?: unknown
  readonly value?: unknown
  readonly isMultiSelect?: unknown
  getValues?(): readonly unknown[]
  readonly [field: string]: unknown
}

const answerName = ({ value }: ShownObservation): unknown => answerText(value)

const getNameFor = {
  Date: ({ value }) => DateUtil.formatCalendarDate(value as DateValue) ?? value,
  Datetime: ({ value }) => writtenValue({ value, type: 'Datetime' }),
  Boolean: ({ value }) => (value === true ? 'Yes' : value === false ? 'No' : value),
  Coded: answerName,
  Object: answerName,
  MultiSelect: observation => (observation.getValues?.() ?? []).join(', '),
  Default: writtenValue,
} satisfies Record<string, (observation: ShownObservation) => unknown>

type Kind = keyof typeof getNameFor

function kindOf(observation: ShownObservation): Kind {
  if (observation.isMultiSelect) return 'MultiSelect'
  const type = String(observation.concept?.dataType || observation.type)
  if (Object.hasOwn(getNameFor, type)) return type as Kind
  return typeof observation.value === 'object' && observation.value !== null ? 'Object' : 'Default'
}

/** The text of an observation's value. `getNameFor` formats one kind of value directly. */
export const ObservationValueMapper = {
  getNameFor,
  map: (observation: ShownObservation): unknown => getNameFor[kindOf(observation)](observation),
}
