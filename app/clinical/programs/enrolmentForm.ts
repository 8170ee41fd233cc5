import { observable } from 'mobx'
import { getStates } from '../../common/domain/programs/enrolment'
import type { AttributeValues } from '../../common/domain/programs/programAttributes'
import { model } from '../../common/page/model'
import type { ProgramRecord, WorkflowState } from '../../common/records/program'

let made = 0

/** What is entered for a new enrolment. */
export class EnrolmentForm {
  /** Its inputs go with it: one may hold half a date that never reached the form. */
  readonly key = ++made
  programSelected: ProgramRecord | null = null
  workflowStateSelected: WorkflowState | null = null
  /** As its input gives it. */
  programEnrollmentDate = ''
  readonly patientProgramAttributes: AttributeValues = observable({}, undefined, { deep: false })

  constructor() {
    model(this, { patientProgramAttributes: false })
  }

  get hasEntries(): boolean {
    const attributes = Object.values(this.patientProgramAttributes)
    return [this.programSelected, this.programEnrollmentDate, ...attributes].some(entry => (entry ?? '') !== '')
  }

  get programWorkflowStates(): readonly WorkflowState[] {
    return getStates(this.programSelected)
  }

  /** A state belongs to its program, and goes with it. */
  setWorkflowStates(program: ProgramRecord | null): void {
    this.programSelected = program
    this.workflowStateSelected = null
  }
}
