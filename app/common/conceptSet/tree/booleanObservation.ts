import type { Concept } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import { type ConceptSettings, type ConceptSetUi, isOn, NO_SETTINGS } from '../concepts/conceptSetUi'
import { addMoreButtonId, newUniqueId, observe } from './nodeState'
import type { Observation } from './observation'
import type { ConceptSetTreeNode, ControlType, PreviousValue, Problem } from './treeNode'
import { isValue } from './values'

export interface BooleanAnswer {
  readonly displayString: string
  readonly value: boolean
}

const ANSWERS: readonly BooleanAnswer[] = [
  { displayString: 'OBS_BOOLEAN_YES_KEY', value: true },
  { displayString: 'OBS_BOOLEAN_NO_KEY', value: false },
]

/** The Yes/No field. It takes what was saved from the plain node of its concept. */
export class BooleanObservation {
  readonly isObservation = true
  readonly isBoolean = true
  readonly uniqueId = newUniqueId()
  readonly concept: Concept
  readonly label: string
  readonly units: Concept['units']
  readonly conceptUIConfig: ConceptSettings
  readonly groupMembers: readonly ConceptSetTreeNode[] = []
  readonly uuid: string | undefined
  readonly provider: unknown
  observationDateTime: unknown
  value: unknown
  comment: string | null | undefined
  /** On the member that marks a value as abnormal: that value is impossible too. */
  erroneousValue: boolean | null | undefined = null
  hidden = false
  voided = false
  disabled = false
  hide = false
  error: string | undefined = undefined
  showComment = false
  isFocused = false
  scrollToElement = false
  previous?: readonly PreviousValue[]
  conceptSetName?: string

  constructor(
    private readonly plain: Observation,
    private readonly config: ConceptSetUi,
  ) {
    this.concept = plain.concept
    this.label = plain.label
    this.units = plain.units
    this.conceptUIConfig = config[plain.concept.name] ?? NO_SETTINGS
    this.uuid = plain.uuid
    this.provider = plain.provider
    this.observationDateTime = plain.observationDateTime
    this.value = plain.value
    this.comment = plain.comment
    observe(this, 'value', 'comment', 'erroneousValue', 'hidden', 'voided', 'showComment')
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

  isRequired(): boolean {
    return this.conceptUIConfig.required === true && !this.disabled
  }

  canAddMore(): boolean {
    return isOn(this.conceptUIConfig.allowAddMore)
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
