export interface Retirable {
  readonly retired?: boolean
}

export interface WorkflowState extends Retirable {
  readonly uuid: string
  readonly concept: { readonly display: string }
}

export interface Workflow extends Retirable {
  readonly states?: readonly WorkflowState[] | null
}

export interface ProgramOutcome extends Retirable {
  readonly uuid: string
  readonly display: string
}

export interface ProgramRecord extends Retirable {
  readonly uuid: string
  readonly name: string
  readonly allWorkflows?: readonly Workflow[] | null
  readonly outcomesConcept?: { readonly setMembers?: readonly ProgramOutcome[] | null } | null
}

/** A stretch of an enrolment that the patient spent in one state. */
export interface PatientStateRecord {
  readonly uuid: string
  readonly state: WorkflowState
  readonly startDate: string | null
  /** None while the state lasts. */
  readonly endDate?: string | null
  readonly voided?: boolean
  readonly auditInfo?: { readonly dateCreated?: string; readonly creator?: { readonly display?: string } }
}

export interface ProgramAttributeRecord {
  readonly uuid?: string
  readonly attributeType: {
    readonly uuid: string
    /** The type's name. */
    readonly display?: string
    readonly description?: string | null
    readonly format?: string | null
  }
  /** A text; for the coded datatype a concept. */
  readonly value?: unknown
  readonly voided?: boolean
  readonly name?: string
  readonly required?: boolean
}

/** An enrolment, as the server gives it. */
export interface PatientProgramRecord extends Retirable {
  readonly uuid: string
  readonly display: string
  readonly program: ProgramRecord
  readonly dateEnrolled: string | null
  readonly dateCompleted?: string | null
  readonly outcome?: { readonly uuid?: string; readonly display?: string } | null
  readonly location?: string | { readonly display?: string; readonly name?: string } | null
  readonly states?: readonly PatientStateRecord[] | null
  readonly attributes?: readonly ProgramAttributeRecord[] | null
}

/** The configuration entry `program`: by the name of an attribute type, beside settings of other screens. */
export type ProgramConfig = Readonly<Record<string, { readonly required?: boolean } | null | undefined>>

export interface ProgramDisplayConfig {
  readonly programAttributes?: readonly string[]
  readonly showProgramStateInTimeline?: boolean
}
