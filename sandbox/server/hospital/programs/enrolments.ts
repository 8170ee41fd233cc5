/*
 * Enrols patients in programs and moves them through states to an outcome. `withState`,
 * `withAttribute` and `withOutcome` each check one part of what was sent and return a changed
 * copy, or throw a refusal that names the field. `Enrolments` chains these steps and stores the
 * result through `keep`, the one place that writes to its map. A refusal at any step therefore
 * leaves the stored enrolment as it was.
 */
import { randomUUID } from 'node:crypto'
import { attributeFormats, type WrittenAttribute } from '../../../../app/common/domain/registration/attributeFormatter'
import type {
  PatientProgramRecord,
  PatientStateRecord,
  ProgramAttributeRecord,
} from '../../../../app/common/records/program'
import { Refusal } from '../../http/answers'
import type { Account } from '../accounts'
import { clock, momentOf, serverDate } from '../dates'
import { type Program, programAttributeTypes, programs, referrers } from './catalogue'

interface Kept extends PatientProgramRecord {
  readonly patient: { readonly uuid: string }
  readonly program: Program
  readonly states: readonly PatientStateRecord[]
  readonly attributes: readonly ProgramAttributeRecord[]
  readonly voided: boolean
  readonly voidReason?: string
}

/**
 * A new enrolment names a state by its bare identifier, an update by an object that holds it; the
 * parameter covers that difference.
 */
interface Sent<State> {
  readonly dateEnrolled?: string | null
  readonly states?: readonly { readonly uuid?: string; readonly state: State; readonly startDate?: string | null }[]
  readonly attributes?: readonly WrittenAttribute[]
}

export interface NewEnrolment extends Sent<string> {
  readonly patient: string
  readonly program: string
}

export interface EnrolmentUpdate extends Sent<{ readonly uuid: string }> {
  readonly dateCompleted?: string | null
  readonly outcome?: string | null
  readonly voided?: boolean
  readonly voidReason?: string
}

/** What the server's checks find wrong with one field. */
class FieldRefusal extends Refusal {
  constructor(
    private readonly field: string,
    private readonly objection: string,
  ) {
    super(400, 'Invalid Submission')
  }

  override get body() {
    return { error: { ...super.body.error, fieldErrors: { [this.field]: [{ message: this.objection }] } } }
  }
}

const isOpen = ({ endDate, voided }: PatientStateRecord) => !endDate && !voided
/**
 * An undefined moment turns into NaN, and a comparison with NaN is false, so a missing date is
 * never before another one.
 */
const isBefore = (one: unknown, other: unknown) => Number(momentOf(one)) < Number(momentOf(other))
/** What comes without a date happens now. */
const dated = (sent: unknown) => serverDate(momentOf(sent) ?? clock.now())
/**
 * States that have ended already, or are voided, keep the end that they have.
 */
const endedAt = (states: Kept['states'], endDate: string) =>
  states.map(state => (isOpen(state) ? { ...state, endDate } : state))

function withState(enrolment: Kept, stateUuid: unknown, sentStart: unknown, user: Account): Kept {
  // Only the first workflow counts. A program without one, such as Nutrition Support, refuses
  // whatever state is sent.
  const state = enrolment.program.allWorkflows[0]?.states.find(({ uuid, retired }) => uuid === stateUuid && !retired)
  if (!state) throw new FieldRefusal('states', 'The program has no such state')
  const startDate = dated(sentStart)
  const current = enrolment.states.find(isOpen)
  if (current?.state.uuid === state.uuid) throw new FieldRefusal('states', 'The patient is in this state already')
  if (isBefore(startDate, current?.startDate))
    throw new FieldRefusal('states', 'A state cannot begin before the one it follows')
  const auditInfo = { creator: { display: user.username }, dateCreated: dated(null) }
  const added = { uuid: randomUUID(), state, startDate, endDate: null, voided: false, auditInfo }
  // The state before ends at the very text with which the new one starts. `removeState` finds the
  // predecessor by that equality, so the two must not be formatted apart.
  return { ...enrolment, states: [...endedAt(enrolment.states, startDate), added] }
}

/** A changed attribute stays in the list, voided, before its successor. */
function withAttribute(attributes: Kept['attributes'], sent: WrittenAttribute): Kept['attributes'] {
  const type = programAttributeTypes.find(({ uuid }) => uuid === sent.attributeType.uuid)
  if (!type) throw new FieldRefusal('attributes', 'There is no such attribute type')
  const isCoded = type.datatypeClassname === attributeFormats.conceptUuid
  const before = attributes.find(({ uuid, voided }) => uuid === sent.uuid && !voided)
  // The value held so far stays acceptable too. Coded values are looked up as objects from this
  // list, so that the comparison by identity below recognises an answer that was sent again
  // unchanged.
  const offered = [...referrers, before?.value as { uuid?: string } | undefined]
  const value = isCoded ? offered.find(answer => answer?.uuid === sent.value) : sent.value
  // Without this, a client that sends back all attributes on each save would void and copy every
  // one of them.
  if (!sent.voided && before?.value === value) return attributes
  const others = attributes.map(attribute => (attribute === before ? { ...attribute, voided: true } : attribute))
  if (sent.voided) return others
  // `before` is voided in `others` by now, so a changed value passes, while a second attribute of
  // the same type that doesn't name the first is refused.
  if (!value || others.some(({ attributeType, voided }) => attributeType.uuid === type.uuid && !voided))
    throw new FieldRefusal('attributes', `${type.description} takes one valid value`)
  const attributeType = { uuid: type.uuid, display: type.name, description: type.description }
  return [...others, { uuid: randomUUID(), attributeType, value, voided: false }]
}

/** What is sent as `null` is taken away: an enrolment that has ended goes on without its outcome. */
function withOutcome(enrolment: Kept, { outcome: uuid, dateCompleted: sentEnd }: EnrolmentUpdate): Kept {
  // An outcome left out changes nothing here, and a `dateCompleted` sent without one is ignored.
  // `null` clears the outcome and also the end, unless a date comes with it.
  if (uuid === undefined) return enrolment
  if (!uuid) return { ...enrolment, outcome: null, dateCompleted: sentEnd ? dated(sentEnd) : null }
  const outcome = enrolment.program.outcomesConcept.setMembers.find(one => one.uuid === uuid && !one.retired)
  if (!outcome) throw new FieldRefusal('outcome', 'The program has no such outcome')
  const dateCompleted = dated(sentEnd)
  // With an enrolment from day 1 and an open state from day 10, an end on day 5 is refused because
  // of the state, though the enrolment had begun.
  if ([enrolment.dateEnrolled, enrolment.states.find(isOpen)?.startDate].some(start => isBefore(dateCompleted, start)))
    throw new FieldRefusal('dateCompleted', 'An enrolment cannot end before it, or its state, has begun')
  // The open state ends together with the enrolment, so none is current afterwards.
  return { ...enrolment, outcome, dateCompleted, states: endedAt(enrolment.states, dateCompleted) }
}

/** Who is, or was, in which program. */
export class Enrolments {
  /**
   * Voided enrolments stay in here: `find` still returns them, `of` leaves them out.
   */
  private readonly kept = new Map<string, Kept>()

  /** Deleted ones too. */
  find(uuid: string): Kept | undefined {
    return this.kept.get(uuid)
  }

  of(patientUuid: string): Kept[] {
    return [...this.kept.values()].filter(({ patient, voided }) => patient.uuid === patientUuid && !voided)
  }

  /** Also a second time in the same program. */
  enrol(sent: NewEnrolment, user: Account): Kept {
    const program = programs.find(({ uuid }) => uuid === sent.program)
    // The date is checked here because `dated` would quietly turn a missing one into the present.
    if (!program || !momentOf(sent.dateEnrolled)) throw new FieldRefusal('program', 'A program and a date are needed')
    const enrolment: Kept = {
      uuid: randomUUID(),
      display: program.name,
      patient: { uuid: sent.patient },
      program,
      dateEnrolled: dated(sent.dateEnrolled),
      dateCompleted: null,
      outcome: null,
      location: null,
      states: [],
      attributes: (sent.attributes ?? []).reduce(withAttribute, []),
      voided: false,
    }
    // Only the first state sent is entered; further ones have to come by `update`.
    const [first] = sent.states ?? []
    return this.keep(first ? withState(enrolment, first.state, first.startDate, user) : enrolment)
  }

  update(uuid: string, sent: EnrolmentUpdate, user: Account): Kept | undefined {
    const before = this.find(uuid)
    if (!before || before.voided) return undefined
    // Deleting comes first and alone: whatever else was sent with it is ignored.
    if (sent.voided) return this.keep({ ...before, voided: true, voidReason: sent.voidReason })
    const attributes = (sent.attributes ?? []).reduce(withAttribute, before.attributes)
    let enrolment: Kept = { ...before, attributes, dateEnrolled: dated(sent.dateEnrolled ?? before.dateEnrolled) }
    // An entry with an identifier is a state already recorded, so only those without one are
    // added, in the order sent. Each starts from the result of the one before.
    for (const { state, startDate } of sent.states?.filter(entry => !entry.uuid) ?? [])
      enrolment = withState(enrolment, state.uuid, startDate, user)
    // The outcome has to come after the states, as it ends the open one, which may have been added
    // just now.
    return this.keep(withOutcome(enrolment, sent))
  }

  /** The state before it goes on, as if it had never been left. */
  removeState(uuid: string, stateUuid: string): Kept | undefined {
    const enrolment = this.find(uuid)
    const removed = enrolment?.states.find(state => state.uuid === stateUuid && !state.voided)
    if (!enrolment || !removed) return undefined
    // If one state ran from day 1 to day 10 and the next from day 10 without an end, removing the
    // second finds the first by day 10 and gives it the second's empty end, so it is open again. A
    // state removed from the middle hands on its end date instead, which closes the gap.
    const previous = enrolment.states.findLast(({ endDate, voided }) => !voided && endDate === removed.startDate)
    const states = enrolment.states.map(state => {
      if (state === removed) return { ...state, voided: true }
      return state === previous ? { ...state, endDate: removed.endDate } : state
    })
    return this.keep({ ...enrolment, states })
  }

  private keep(enrolment: Kept): Kept {
    // Checked for each change, since moving the enrolment date forward can overtake a state that
    // was valid before.
    if (enrolment.states.some(({ startDate, voided }) => !voided && isBefore(startDate, enrolment.dateEnrolled)))
      throw new FieldRefusal('states', 'A state cannot begin before the enrolment')
    this.kept.set(enrolment.uuid, enrolment)
    return enrolment
  }
}
