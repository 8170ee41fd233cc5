import { isUnreadable } from '../../../../common/ui/numbers/typedNumbers'
import { Constants } from '../constants'
import type { ControlDefinition, FormError, ValueRecord } from '../contracts'
import { componentStore } from '../registry'
import type { ControlRecord } from './ControlRecord'
import { liveRecords } from './ControlRecordTreeMgr'
import { HALF_DATE, splitDateTime } from './dateTime'
import { isCreateByAddMore } from './formNamespace'
import { kindOf } from './kinds'
import { isDeleted } from './media/media'
import { getValidations, nonEmpty, Validator } from './Validator'

const { allowRange, minMaxRange, mandatory } = Constants.validations

export const INCORRECT_DATE_TIME = 'Incorrect Date Time'
export const NOT_A_NUMBER = 'Not a number'

const validationsOf = ({ properties, concept }: ControlDefinition) => getValidations(properties, concept?.properties)

/** The server keeps no note without a value. */
export const NOTE_ALONE = 'noteAlone'
export const AWAITED = 'awaited'

/** What a save would lose, and nobody sees any more where the field has been put away. */
export const isLoss = ({ message }: FormError): boolean => message === NOTE_ALONE || message === AWAITED

const check = (control: ControlDefinition, value: unknown): FormError[] =>
  Validator.getErrors({ validations: validationsOf(control), value })

function checkNumber(control: ControlDefinition, value: unknown): FormError[] {
  if (isUnreadable(value)) return [{ type: 'error', message: NOT_A_NUMBER }]
  const params = {
    minNormal: control.lowNormal,
    maxNormal: control.hiNormal,
    minAbsolute: control.lowAbsolute,
    maxAbsolute: control.hiAbsolute,
  }
  return Validator.getErrors({ validations: [allowRange, minMaxRange, ...validationsOf(control)], value, params })
}

const checkDate = (control: ControlDefinition, value: unknown): FormError[] =>
  value === HALF_DATE ? [{ type: 'error', message: HALF_DATE }] : check(control, value)

function checkDateTime(control: ControlDefinition, value: unknown): FormError[] {
  const { date, time } = splitDateTime(value)
  const findings = check(control, date)
  return value !== HALF_DATE && Boolean(date) === Boolean(time)
    ? findings
    : [...findings, { type: 'error', message: INCORRECT_DATE_TIME }]
}

/** Nobody has to add a further picture, and the first one is asked for only once somebody has touched it. */
function checkMedia(control: ControlDefinition, value: unknown, { formFieldPath, edited }: ControlRecord): FormError[] {
  const isAsked = !isCreateByAddMore(formFieldPath) && (edited || Boolean(value))
  return isAsked ? check(control, isDeleted(value) ? undefined : value) : []
}

/** By datatype or complex handler. */
const checks: Readonly<
  Record<string, (control: ControlDefinition, value: unknown, record: ControlRecord) => FormError[]>
> = {
  text: check,
  numeric: checkNumber,
  date: checkDate,
  datetime: checkDateTime,
  coded: check,
  boolean: check,
  imageurlhandler: checkMedia,
  videourlhandler: checkMedia,
  locationobshandler: check,
  providerobshandler: check,
}

/** A saved note goes with its value; one that was written since would be lost. */
function isNoteAlone({ value: { value, comment }, dataSource }: ControlRecord): boolean {
  const saved = dataSource && 'obsList' in dataSource ? dataSource.obsList : [dataSource]
  return Boolean(comment) && !nonEmpty(value) && !saved.some(observation => observation?.comment === comment)
}

/** Everything that is to be said about the value that a record holds. */
export function getFindings(record: ControlRecord): readonly FormError[] {
  const { control, value, errors } = record
  if (control?.type !== 'obsControl') return errors ?? []
  const kind = kindOf(control)
  // A kind that no host has registered either has no field to fill in, so it must not stop a save.
  const checkKind = checks[kind] ?? (componentStore.getRegisteredComponent(kind) ? check : undefined)
  const findings = errors ?? checkKind?.(control, value.value, record) ?? []
  const loss = record.awaited ? AWAITED : isNoteAlone(record) && NOTE_ALONE
  return loss ? [...findings, { type: 'error', message: loss }] : findings
}

export const hasErrors = (record: ControlRecord): boolean => getFindings(record).some(({ type }) => type === 'error')

const HALF_TYPED: readonly string[] = [NOT_A_NUMBER, HALF_DATE, INCORRECT_DATE_TIME]

/** Whether somebody has left off in the middle of a number or a date. */
export const isHalfTyped = (record: ControlRecord): boolean =>
  getFindings(record).some(({ message }) => HALF_TYPED.includes(message))

/** Nobody can fill in what is disabled or hidden. */
function errorsThatCount(record: ControlRecord): FormError[] {
  const canBeFilled = record.enabled && !record.hidden
  const isDue = (finding: FormError) => canBeFilled || (finding.message !== mandatory && !isLoss(finding))
  return getFindings(record).filter(finding => finding.type === 'error' && isDue(finding))
}

/** The findings that stop a save: one list for each record that has any. */
export const getErrors = (tree: ControlRecord): FormError[][] =>
  liveRecords(tree)
    .map(errorsThatCount)
    .filter(errors => errors.length > 0)

/** Whether a save is refused for what the record holds, at any depth. */
export const stopsSave = (record: ControlRecord): boolean =>
  errorsThatCount(record).length > 0 || getErrors(record).length > 0

/** "ABNORMAL" for a value out of its normal range, on controls that ask for it. */
export function getInterpretation(record: ControlRecord): ValueRecord['interpretation'] {
  const isAbnormal =
    record.control?.properties.abnormal && getFindings(record).some(({ message }) => message === allowRange)
  return isAbnormal ? 'ABNORMAL' : null
}
