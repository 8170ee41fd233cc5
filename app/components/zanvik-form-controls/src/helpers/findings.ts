import { Constants } from '../constants'
import type { ControlDefinition, FormError, ValueRecord } from '../contracts'
import type { ControlRecord } from './ControlRecord'
import { splitDateTime } from './dateTime'
import { isCreateByAddMore } from './formNamespace'
import { isComplexMediaConcept, isDeleted } from './media'
import { getValidations, validate } from './Validator'

const { allowRange, minMaxRange, mandatory } = Constants.validations

function numericFindings(control: ControlDefinition, value: unknown): FormError[] {
  return validate([allowRange, minMaxRange, ...getValidations(control)], value, {
    minNormal: control.lowNormal,
    maxNormal: control.hiNormal,
    minAbsolute: control.lowAbsolute,
    maxAbsolute: control.hiAbsolute,
  })
}

function dateTimeFindings(control: ControlDefinition, value: unknown): FormError[] {
  const { date, time } = splitDateTime(value)
  const findings = validate(getValidations(control), date)
  return Boolean(date) === Boolean(time) ? findings : [...findings, { type: 'error', message: 'Incorrect Date Time' }]
}

/** Nobody has to add a further picture, and the first one is asked for only once somebody has touched it. */
function mediaFindings(control: ControlDefinition, value: unknown, { formFieldPath, edited }: ControlRecord): FormError[] {
  const isAsked = !isCreateByAddMore(formFieldPath) && (edited || Boolean(value))
  return isAsked ? validate(getValidations(control), isDeleted(value) ? undefined : value) : []
}

/** Everything that is to be said about the value that a record holds. */
export function getFindings(record: ControlRecord): FormError[] {
  const { control, value } = record
  if (control?.type !== 'obsControl') return []
  const datatype = control.concept?.datatype?.toLowerCase()
  if (isComplexMediaConcept(control.concept)) return mediaFindings(control, value.value, record)
  if (datatype === 'numeric') return numericFindings(control, value.value)
  return datatype === 'datetime' ? dateTimeFindings(control, value.value) : validate(getValidations(control), value.value)
}

export const hasErrors = (record: ControlRecord): boolean => getFindings(record).some(({ type }) => type === 'error')
export const hasWarnings = (record: ControlRecord): boolean => getFindings(record).some(({ type }) => type === 'warning')

/** The findings that stop a save: one list for each record that has any. Nobody can fill in what is disabled or hidden. */
export function getErrors(record: ControlRecord): FormError[][] {
  if (!record.active || record.voided) return []
  const counts = ({ type, message }: FormError) => type === 'error' && (message !== mandatory || (record.enabled && !record.hidden))
  const own = getFindings(record).filter(counts)
  return [...(own.length ? [own] : []), ...(record.children?.toArray().flatMap(getErrors) ?? [])]
}

/** "ABNORMAL" for a value out of its normal range, on controls that ask for it. */
export function getInterpretation(record: ControlRecord): ValueRecord['interpretation'] {
  const isAbnormal = record.control?.properties.abnormal && getFindings(record).some(({ message }) => message === allowRange)
  return isAbnormal ? 'ABNORMAL' : null
}
