/** What can be said of a value, whichever kind of node holds it. */
import type { Concept } from '../../domain/conceptMapper'
import { holdsValue } from '../../domain/merge/observations/observationContent'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import type { Problem } from './treeNode'

/** A chosen answer, in any of the forms that dictionary, search and store give it. */
export interface AnswerValue {
  readonly uuid?: string
  readonly name?: string | { readonly name?: string }
  readonly shortName?: string | null
  readonly names?: Concept['names']
  readonly displayString?: unknown
  readonly concept?: AnswerValue
}

/** What stands for a date, or a date with a time, while it is not whole. */
export const INVALID_DATE = 'Invalid Date'
export const INVALID_DATETIME = 'Invalid Datetime'

export const isAnswer = (value: unknown): value is AnswerValue =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date)

export const isValue = (value: unknown): boolean =>
  Array.isArray(value) ? value.length > 0 : !Number.isNaN(value) && holdsValue(value)

export const answerName = ({ name }: AnswerValue): string => (typeof name === 'string' ? name : (name?.name ?? ''))

const shortNameOf = (answer: AnswerValue): string | null =>
  answer.shortName ??
  answer.names?.find(({ conceptNameType }) => conceptNameType === 'SHORT')?.name ??
  (answer.concept ? shortNameOf(answer.concept) : null)

export const answerLabel = (answer: AnswerValue): string => shortNameOf(answer) || answerName(answer)

/** An answer as its name, anything else as it is. */
export const nameOrValue = (value: unknown): unknown => (isAnswer(value) ? answerName(value) : value)

export const isSameAnswer = (value: unknown, answer: AnswerValue) =>
  value === answer || (isAnswer(value) && value.uuid !== undefined && value.uuid === answer.uuid)

/** Inputs give numbers as texts. What is no number yet stays as it was typed. */
export const savedNumber = (value: unknown, dataType: unknown) =>
  dataType === 'Numeric' && typeof value === 'string' && value.trim() && !isUnreadable(value) ? Number(value) : value

/**
 * Besides, the dictionary gives an answer with all that it knows. A device shows what it has saved without the server's
 * help, so both are saved as the server would answer them.
 */
export function savedValue(value: unknown, { dataType }: Concept): unknown {
  if (isAnswer(value) && (typeof value.name === 'object' || value.concept || value.names))
    return { uuid: value.uuid, name: answerName(value), shortName: shortNameOf(value) }
  return savedNumber(value, dataType)
}

/** Without an upper bound, or with 0, there is none; without a lower one it is 0. */
export const isOutside = (value: unknown, low: number | null | undefined, high: number | null | undefined) =>
  Number(value) < (low || 0) || Number(value) > (high || Number.POSITIVE_INFINITY)

export const hasForbiddenDecimal = (value: unknown, { allowDecimal }: Concept) =>
  !allowDecimal && Boolean(value) && String(value).includes('.')

export function numberProblem(value: unknown, concept: Concept): Problem | undefined {
  if (concept.dataType !== 'Numeric') return undefined
  if (isUnreadable(value)) return concept.allowDecimal ? 'notANumber' : 'notAWholeNumber'
  return hasForbiddenDecimal(value, concept) ? 'decimal' : undefined
}

export function dateProblem(value: unknown, { allowFutureDates }: ConceptSettings): Problem | undefined {
  const date = DateUtil.parse(value as DateValue)
  if (!date) return undefined
  const year = date.getUTCFullYear()
  if (!(year > 0 && year <= 9999)) return 'date'
  if (allowFutureDates || date <= DateUtil.now()) return undefined
  return DateUtil.getDate(date) > DateUtil.today() ? 'future' : undefined
}

export function dateTimeProblem(value: unknown, { allowFutureDates }: ConceptSettings): Problem | undefined {
  const moment = DateUtil.parse(value as DateValue)
  if (!moment) return undefined
  if (DateUtil.isInvalid(moment)) return 'dateTime'
  return !allowFutureDates && moment > DateUtil.now() ? 'future' : undefined
}

/** Text in a field that takes only what it offers. */
export const choiceProblem = (value: unknown): Problem | undefined =>
  isValue(value) && !isAnswer(value) ? 'unchosen' : undefined
