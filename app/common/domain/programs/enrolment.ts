import type {
  PatientProgramRecord,
  PatientStateRecord,
  ProgramAttributeRecord,
  ProgramRecord,
  WorkflowState,
} from '../../records/program'
import { DateUtil } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'

/** An enrolment as screens get it: with dates, and without what is retired. */
export interface Enrolment extends Omit<PatientProgramRecord, 'dateEnrolled' | 'dateCompleted'> {
  readonly dateEnrolled: Date | null
  readonly dateCompleted: Date | null
  readonly states: readonly PatientStateRecord[]
  readonly attributes: readonly ProgramAttributeRecord[]
}

/** Only the first workflow of a program is ever offered. */
export const getStates = (program: ProgramRecord | null): readonly WorkflowState[] =>
  program?.allWorkflows?.[0]?.states ?? []

export const activeStateOf = ({ states }: Enrolment) => states.find(({ endDate, voided }) => !endDate && !voided)

export const nameOfState = (state: PatientStateRecord | undefined): string => state?.state.concept.display ?? ''

/** Those that are not removed, in the order in which they were recorded. */
export const recordedStates = ({ states }: Enrolment): PatientStateRecord[] =>
  states
    .filter(({ voided }) => !voided)
    .sort((one, other) => instantOf(one.auditInfo?.dateCreated) - instantOf(other.auditInfo?.dateCreated))

/** An enrolment can't begin after today, nor after any of its states. */
export function getMaxAllowedDate(states: readonly PatientStateRecord[]): string {
  const starts = states.map(({ startDate }) => instantOf(startDate)).filter(Boolean)
  return DateUtil.getDateWithoutTime(new Date(Math.min(DateUtil.now().getTime(), ...starts)))
}

const identityOf = (value: unknown) => (value instanceof Object && 'uuid' in value ? value.uuid : value)

/**
 * All that anybody can change of an enrolment, as a text to compare. The server lists states and attributes in any
 * order.
 */
export function contentOf({ uuid, dateEnrolled, dateCompleted, outcome, states, attributes }: Enrolment): string {
  const entries = [
    ...states.map(state => [state.uuid, state.voided, state.startDate, state.endDate]),
    ...attributes.map(attribute => [attribute.uuid, attribute.voided, identityOf(attribute.value)]),
  ]
  return JSON.stringify([
    [uuid, dateEnrolled, dateCompleted, outcome?.uuid],
    entries.map(entry => JSON.stringify(entry)).sort(),
  ])
}
