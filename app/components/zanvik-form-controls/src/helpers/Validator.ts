import { Constants } from '../constants'
import type { Concept, ControlProperties, FormError } from '../contracts'
import { dayOf, splitDateTime } from './dateTime'

type Bound = number | string | null | undefined

interface Ranges {
  readonly minNormal?: Bound
  readonly maxNormal?: Bound
  readonly minAbsolute?: Bound
  readonly maxAbsolute?: Bound
}

interface ControlDetails {
  /** Names of the checks to run. */
  readonly validations: readonly string[]
  readonly value: unknown
  readonly params?: Ranges
}

const { mandatory, allowDecimal, allowRange, minMaxRange, allowFutureDates } = Constants.validations

const errorIf = (fails: boolean, message: string): FormError | undefined =>
  fails ? { type: Constants.errorTypes.error, message } : undefined
const warningIf = (fails: boolean, message: string): FormError | undefined =>
  fails ? { type: Constants.errorTypes.warning, message } : undefined

/** Blanks are no text: they are not saved either. */
export function nonEmpty(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() !== ''
  return Array.isArray(value) ? value.length > 0 : value !== undefined && value !== null
}

/** A lower bound of 0 counts; an upper one of 0 stands for none, as the server gives it where nobody set a bound. */
function rangeValidation(value: unknown, minRange: Bound, maxRange: Bound): boolean {
  if (!nonEmpty(value)) return false
  const [low, high] = [Number.parseFloat(String(minRange)), Number.parseFloat(String(maxRange))]
  return Number(value) < low || (high !== 0 && Number(value) > high)
}

/** Compares calendar days where the tablet is. */
function isFutureDay(value: unknown): boolean {
  const { date } = splitDateTime(value)
  return /^\d{4}-\d{2}-\d{2}$/.test(date) && date > dayOf(new Date())
}

const propertyValidators: Readonly<Record<string, (value: unknown, params: Ranges) => FormError | undefined>> = {
  mandatory: value => errorIf(!nonEmpty(value), mandatory),
  allowDecimal: value => errorIf(nonEmpty(value) && Number(value) % 1 !== 0, allowDecimal),
  allowRange: (value, { minNormal, maxNormal }) => warningIf(rangeValidation(value, minNormal, maxNormal), allowRange),
  minMaxRange: (value, { minAbsolute, maxAbsolute }) =>
    errorIf(rangeValidation(value, minAbsolute, maxAbsolute), minMaxRange),
  allowFutureDates: value => errorIf(isFutureDay(value), allowFutureDates),
}

export const Validator = {
  /** Runs the named checks; a name without a check is passed over. */
  getErrors: ({ validations, value, params = {} }: ControlDetails): FormError[] =>
    validations.flatMap(name => propertyValidators[name]?.(value, params) ?? []),
}

/** Names of the checks that a control's definition switches on. */
export function getValidations(
  properties?: Partial<ControlProperties>,
  conceptProperties?: Concept['properties'],
): string[] {
  return [
    ...(properties?.mandatory ? [mandatory] : []),
    ...(conceptProperties?.allowDecimal === false ? [allowDecimal] : []),
    ...(properties?.allowFutureDates === false ? [allowFutureDates] : []),
  ]
}
