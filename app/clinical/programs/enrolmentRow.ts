import { observable } from 'mobx'
import { activeStateOf, type Enrolment, getStates } from '../../common/domain/programs/enrolment'
import { type ChangedEnrolment, enrolmentDate } from '../../common/domain/programs/patientProgramMapper'
import { type AttributeValues, getProgramAttributesMap } from '../../common/domain/programs/programAttributes'
import type { AttributeTypeRecord } from '../../common/domain/registration/attributeTypeMapper'
import { model } from '../../common/page/model'
import type { ProgramOutcome, WorkflowState } from '../../common/records/program'
import { DateUtil } from '../../common/util/dates/dateUtil'

/** What is being changed of an enrolment. "Cancel" throws it away. */
export class EnrolmentDraft {
  /** As its input gives it. */
  dateEnrolled: string
  selectedState: WorkflowState | null
  outcomeData: ProgramOutcome | null = null
  readonly patientProgramAttributes: AttributeValues
  /** The active state is among them, also when it has been retired. */
  readonly states: readonly WorkflowState[]
  private readonly opened: string

  constructor(
    readonly enrolment: Enrolment,
    types: readonly AttributeTypeRecord[],
  ) {
    const active = activeStateOf(enrolment)?.state
    const offered = getStates(enrolment.program)
    this.selectedState = offered.find(({ uuid }) => uuid === active?.uuid) ?? active ?? null
    this.states = [...new Set([...offered, ...(this.selectedState ? [this.selectedState] : [])])]
    this.dateEnrolled = DateUtil.getDateWithoutTime(enrolment.dateEnrolled) ?? ''
    this.patientProgramAttributes = observable(getProgramAttributesMap(enrolment.attributes, types), undefined, {
      deep: false,
    })
    model(this, { patientProgramAttributes: false, states: false })
    this.opened = this.entries()
  }

  get isEdited(): boolean {
    return this.entries() !== this.opened
  }

  /** Choosing no state is no change. */
  get newState(): WorkflowState | null {
    return this.selectedState?.uuid === activeStateOf(this.enrolment)?.state.uuid ? null : this.selectedState
  }

  /** @param backDated The day on which a new state starts; without one the server dates it. */
  toRecord(backDated: Date | null = null): ChangedEnrolment {
    const { enrolment, newState, outcomeData } = this
    const startDate = enrolmentDate(backDated)
    // An untouched start keeps its time of day.
    const isUntouched = this.dateEnrolled === DateUtil.getDateWithoutTime(enrolment.dateEnrolled)
    return {
      ...enrolment,
      dateEnrolled: isUntouched ? enrolment.dateEnrolled : DateUtil.parse(this.dateEnrolled),
      states: [...enrolment.states, ...(newState ? [{ state: { uuid: newState.uuid }, startDate }] : [])],
      outcomeData,
      patientProgramAttributes: { ...this.patientProgramAttributes },
    }
  }

  /** The same entries for the enrolment as it is now. A state that nobody has chosen here follows it. */
  movedTo(enrolment: Enrolment, types: readonly AttributeTypeRecord[]): EnrolmentDraft {
    const moved = new EnrolmentDraft(enrolment, types)
    const { dateEnrolled, newState, outcomeData, patientProgramAttributes } = this
    Object.assign(moved.patientProgramAttributes, patientProgramAttributes)
    return Object.assign(moved, { dateEnrolled, outcomeData }, newState && { selectedState: newState })
  }

  private entries(): string {
    return JSON.stringify([
      this.dateEnrolled,
      this.selectedState?.uuid,
      this.outcomeData?.uuid,
      this.patientProgramAttributes,
    ])
  }
}

/** An enrolment on the screen, and what a person is doing with it. */
export class EnrolmentRow {
  /** While it is edited. */
  draft: EnrolmentDraft | null = null
  deleting = false
  voidReason = ''
  /** Whether an ended one shows its details. */
  isOpen = false

  constructor(readonly enrolment: Enrolment) {
    model(this)
  }

  get hasEntries(): boolean {
    return (this.deleting && this.voidReason !== '') || Boolean(this.draft?.isEdited)
  }

  get hasProgramWorkflowStates(): boolean {
    return getStates(this.enrolment.program).length > 0
  }

  toggleEdit(types: readonly AttributeTypeRecord[]): void {
    this.draft = this.draft ? null : new EnrolmentDraft(this.enrolment, types)
  }

  cancelChange(): void {
    this.draft = null
  }

  /** Nothing is being done with it any more. */
  settle(): void {
    Object.assign(this, { draft: null, deleting: false, voidReason: '' })
  }

  toggleDelete(): void {
    this.deleting = !this.deleting
  }

  /** Whoever deletes nothing goes on with what she was doing. */
  cancelDelete(): void {
    Object.assign(this, { deleting: false, voidReason: '' })
  }

  /** Takes over what is being done with the same enrolment. */
  goOnFrom({ draft, deleting, voidReason, isOpen }: EnrolmentRow, types: readonly AttributeTypeRecord[]): this {
    return Object.assign(this, { draft: draft?.movedTo(this.enrolment, types) ?? null, deleting, voidReason, isOpen })
  }
}
