/*
 * Wraps the plain node of a concept as a field with two answers. The constructor copies value and
 * provider from that node; later choices change only this node's `held`. `toRecord` joins the two
 * again, with the plain node's record beneath and the current state on top.
 */
import type { ObservationRecord } from '../../records/encounter'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import type { Observation } from './observation'
import { SavedConceptNode } from './savedConceptNode'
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
export class BooleanObservation extends SavedConceptNode {
  readonly isObservation = true
  readonly isBoolean = true
  readonly groupMembers: readonly ConceptSetTreeNode[] = []
  readonly provider: unknown
  /** On the member that marks a value as abnormal: that value is impossible too. */
  declare erroneousValue: boolean | null | undefined
  /**
   * Backs `value` through the observed accessor on `ConceptNode`'s prototype. Without `declare`, a
   * field of its own would hide that, and changes would go unnoticed.
   */
  declare private held: unknown
  isFocused = false

  constructor(
    private readonly plain: Observation,
    private readonly config: ConceptSetUi,
  ) {
    super(plain.concept, config[plain.concept.name], plain)
    this.provider = plain.provider
    this.value = plain.value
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

  /**
   * Choosing the standing answer again clears it: from null, Yes gives true, and a second Yes
   * gives null.
   */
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

  /**
   * The first match wins, so a rule's message hides the other two. Only `required` waits for
   * `checkRequiredFields`.
   */
  problem(checkRequiredFields: boolean): Problem | undefined {
    if (this.error) return 'rule'
    if (this.isNoteAlone(this.hasValue())) return 'noteAlone'
    return checkRequiredFields && this.isRequired() && !this.hasValue() ? 'required' : undefined
  }

  /**
   * The constructor reads its value from the plain node, so the copy starts from an emptied one.
   */
  cloneNew(): BooleanObservation {
    const clone = new BooleanObservation(this.plain.emptied(), this.config)
    clone.disabled = this.disabled
    return clone
  }

  /**
   * The order matters: after true is switched to No, the plain node may still hold true, and the
   * later `value` puts false over it.
   */
  toRecord(): ObservationRecord {
    const { value, comment, voided, observationDateTime } = this
    return { ...this.plain.toRecord(), value, comment, voided, observationDateTime }
  }
}
