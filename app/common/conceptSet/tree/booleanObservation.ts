import type { Concept } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import { ConceptNode } from './conceptNode'
import { addMoreButtonId, isNoteAlone, newUniqueId } from './nodeState'
import type { Observation } from './observation'
import type { ConceptSetTreeNode, ControlType, Problem } from './treeNode'
import { isValue } from './values'

declare module './treeNode' {
  interface NodeKinds {
    yesNo: BooleanObservation
  }
}

interface BooleanAnswer {
  readonly displayString: string
  readonly value: boolean
}

const ANSWERS: readonly BooleanAnswer[] = [
  { displayString: 'OBS_BOOLEAN_YES_KEY', value: true },
  { displayString: 'OBS_BOOLEAN_NO_KEY', value: false },
]

/** The Yes/No field. It takes what was saved from the plain node of its concept. */
export class BooleanObservation extends ConceptNode {
  readonly isObservation = true
  readonly isBoolean = true
  readonly uniqueId = newUniqueId()
  readonly units: Concept['units']
  readonly groupMembers: readonly ConceptSetTreeNode[] = []
  readonly uuid: string | undefined
  readonly provider: unknown
  observationDateTime: unknown
  declare comment: string | null | undefined
  declare showComment: boolean
  /** On the member that marks a value as abnormal: that value is impossible too. */
  declare erroneousValue: boolean | null | undefined
  declare private held: unknown
  isFocused = false
  scrollToElement = false
  conceptSetName?: string

  constructor(
    private readonly plain: Observation,
    private readonly config: ConceptSetUi,
  ) {
    super(plain.concept, config[plain.concept.name])
    this.units = plain.units
    this.uuid = plain.uuid
    this.provider = plain.provider
    this.observationDateTime = plain.observationDateTime
    this.value = plain.value
    this.comment = plain.comment
  }

  get value(): unknown {
    return this.held
  }

  set value(value: unknown) {
    this.held = value
  }

  getPossibleAnswers(): readonly BooleanAnswer[] {
    return ANSWERS
  }

  hasValueOf(answer: BooleanAnswer): boolean {
    return this.value === answer.value
  }

  toggleSelection(answer: BooleanAnswer): void {
    this.value = this.hasValueOf(answer) ? null : answer.value
  }

  hasValue(): boolean {
    return isValue(this.value)
  }

  atLeastOneValueSet(): boolean {
    return !this.voided && this.hasValue()
  }

  getControlType(): ControlType {
    return 'buttonselect'
  }

  isFormElement(): boolean {
    return true
  }

  canHaveComment(): boolean {
    return !this.conceptUIConfig.disableAddNotes
  }

  assignAddMoreButtonID(): string {
    return addMoreButtonId(this)
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  problem(checkRequiredFields: boolean): Problem | undefined {
    if (this.error) return 'rule'
    if (isNoteAlone(this, this.plain.comment, this.hasValue())) return 'noteAlone'
    return checkRequiredFields && this.isRequired() && !this.hasValue() ? 'required' : undefined
  }

  cloneNew(): BooleanObservation {
    const clone = new BooleanObservation(this.plain.withAnswer(undefined), this.config)
    clone.disabled = this.disabled
    return clone
  }

  toRecord(): ObservationRecord {
    const { value, comment, voided, observationDateTime } = this
    return { ...this.plain.toRecord(), value, comment, voided, observationDateTime }
  }
}
