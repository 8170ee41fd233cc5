import { Constants } from '../constants'
import type { ControlDefinition, FormError } from '../contracts'
import { dayOf } from './dateTime'

type Bound = number | string | null | undefined

export interface Ranges {
  readonly minNormal?: Bound
  readonly maxNormal?: Bound
  readonly minAbsolute?: Bound
  readonly maxAbsolute?: Bound
}

const { validations, errorTypes } = Constants
const error = (message: string): FormError => ({ type: errorTypes.error, message })
const warning = (message: string): FormError => ({ type: errorTypes.warning, message })

/** Blanks are no text: they are not saved either. */
export function nonEmpty(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() !== ''
  return Array.isArray(value) ? value.length > 0 : value !== undefined && value !== null
}

/** A lower bound of 0 counts; an upper one of 0 stands for none, as the server gives it where nobody set a bound. */
export function rangeValidation(value: unknown, minRange: Bound, maxRange: Bound): boolean {
  if (!nonEmpty(value)) return false
  const [low, high] = [Number.parseFloat(String(minRange)), Number.parseFloat(String(maxRange))]
  return Number(value) < low || (high !== 0 && Number(value) > high)
}

/** Compares calendar days where the tablet is. */
function isFutureDay(value: unknown): boolean {
  const text = String(value)
  const date = new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00` : text)
  return !Number.isNaN(date.getTime()) && dayOf(date) > dayOf(new Date())
}

type Check = (value: unknown, ranges: Ranges) => FormError | undefined | false

export const propertyValidators: Readonly<Record<string, Check>> = {
  mandatory: value => !nonEmpty(value) && error(validations.mandatory),
  allowDecimal: value => nonEmpty(value) && Number(value) % 1 !== 0 && error(validations.allowDecimal),
  allowRange: (value, { minNormal, maxNormal }) => rangeValidation(value, minNormal, maxNormal) && warning(validations.allowRange),
  minMaxRange: (value, { minAbsolute, maxAbsolute }) => rangeValidation(value, minAbsolute, maxAbsolute) && error(validations.minMaxRange),
  allowFutureDates: value => nonEmpty(value) && isFutureDay(value) && error(validations.allowFutureDates),
}

/** Runs the named checks; a name without a check is passed over. */
export const validate = (names: readonly string[], value: unknown, ranges: Ranges = {}): FormError[] =>
  names.map(name => propertyValidators[name]?.(value, ranges)).filter(finding => typeof finding === 'object')

/** Names of the checks that a control's definition switches on. */
export function getValidations({ properties, concept }: Pick<ControlDefinition, 'properties' | 'concept'>): string[] {
  return [
    properties?.mandatory && validations.mandatory,
    concept?.properties?.allowDecimal === false && validations.allowDecimal,
    properties?.allowFutureDates === false && validations.allowFutureDates,
  ].filter(name => typeof name === 'string')
}
