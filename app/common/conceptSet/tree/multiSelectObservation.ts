import { observable } from 'mobx'
import type { Concept } from '../../domain/conceptMapper'
import { compareValues } from '../../util/compareValues'
import { groupBy } from '../../util/groupBy'
import { type ConceptSettings, type ConceptSetUi, isOn, NO_SETTINGS } from '../concepts/conceptSetUi'
import { labelOf, mapped, observe } from './nodeState'
import type { Observation } from './observation'
import { type ConceptSetTreeNode, type ControlType, isPlain, type PreviousValue, type Problem } from './treeNode'
import { type AnswerValue, answerLabel, answerName, isAnswer } from './values'

/**
 * One field for a question with several answers at once. Each answer is an observation of its own, and stands hidden
 * among the parent's members.
 */
export class MultiSelectObservation {
  readonly isMultiSelect = true
  readonly concept: Concept
  readonly label: string
  readonly conceptUIConfig: ConceptSettings
  /** By the answer's name. A saved answer that is taken back stays here, voided. */
  readonly selectedObs = observable.map<string, Observation>(undefined, { deep: false })
  readonly groupMembers: readonly ConceptSetTreeNode[] = []
  readonly hidden = false
  readonly voided = false
  provider: unknown = null
  observationDateTime: unknown = ''
  disabled: boolean
  hide = false
  error: string | undefined = undefined
  isFocused = false
  previous?: readonly PreviousValue[]
  private readonly possibleAnswers: readonly Concept[]

  /** @param pattern Any node of the concept, after which those of new answers are made. */
  constructor(
    private readonly pattern: Observation,
    private readonly siblings: ConceptSetTreeNode[],
    config: ConceptSetUi,
  ) {
    this.concept = pattern.concept
    this.label = labelOf(pattern.concept)
    this.conceptUIConfig = config[pattern.concept.name] ?? NO_SETTINGS
    this.disabled = pattern.disabled
    this.possibleAnswers = pattern.getPossibleAnswers().map(mapped)
    observe(this)
  }

  add(member: Observation): void {
    if (isAnswer(member.value)) this.selectedObs.set(answerName(member.value), member)
    this.provider ??= member.provider
    const time = member.observationDateTime
    if (time && (!this.observationDateTime || compareValues(time, this.observationDateTime) > 0))
      this.observationDateTime = time
    member.hidden = true
  }

  getPossibleAnswers(): readonly Concept[] {
    return this.possibleAnswers
  }

  /** What is chosen now, in the order of choosing. */
  getChosenAnswers(): AnswerValue[] {
    return [...this.selectedObs.values()].map(({ value }) => value).filter(isAnswer)
  }

  getValues(): string[] {
    return this.getChosenAnswers().map(answerLabel)
  }

  hasValueOf(answer: AnswerValue): boolean {
    return this.selectedObs.get(answerName(answer))?.voided === false
  }

  selectAnswer(answer: AnswerValue): void {
    const member = this.selectedObs.get(answerName(answer))
    if (member) Object.assign(member, { value: answer, voided: false })
    else {
      const added = this.pattern.withAnswer(answer)
      this.add(added)
      this.siblings.push(added)
    }
  }

  toggleSelection(answer: AnswerValue): void {
    const member = this.selectedObs.get(answerName(answer))
    if (!member || member.voided) this.selectAnswer(answer)
    else if (member.uuid) Object.assign(member, { value: null, voided: true })
    else {
      this.siblings.splice(this.siblings.indexOf(member), 1)
      this.selectedObs.delete(answerName(answer))
    }
  }

  /** Whether anything is chosen, or was when the form was saved. */
  hasValue(): boolean {
    return this.selectedObs.size > 0
  }

  atLeastOneValueSet(): boolean {
    return this.getChosenAnswers().length > 0
  }

  getControlType(): ControlType {
    if (!isOn(this.conceptUIConfig.autocomplete)) return 'buttonselect'
    return this.concept.dataType === 'Coded' ? 'autocompleteMultiSelect' : 'autocomplete'
  }

  isFormElement(): boolean {
    return true
  }

  isRequired(): boolean {
    return this.conceptUIConfig.required === true && !this.disabled
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  problem(checkRequiredFields: boolean): Problem | undefined {
    if (this.error) return 'rule'
    return checkRequiredFields && this.isRequired() && !this.atLeastOneValueSet() ? 'required' : undefined
  }

  /** The empty member from which a copy of the parent folds a field of its own. */
  cloneMember(): Observation {
    return Object.assign(this.pattern.cloneNew(), { disabled: this.disabled })
  }
}

export class MultiSelectObservations {
  constructor(private readonly config: ConceptSetUi) {}

  /** Puts one field before the members of each multi-select concept, and hides them. Changes the list in place. */
  map(members: ConceptSetTreeNode[]): void {
    const folded = members.filter(isPlain).filter(({ conceptUIConfig }) => conceptUIConfig.multiSelect)
    for (const [first, ...others] of groupBy(folded, ({ concept }) => concept.name).values()) {
      if (!first) continue
      const field = new MultiSelectObservation(first, members, this.config)
      for (const member of [first, ...others]) field.add(member)
      members.splice(members.indexOf(first), 0, field)
    }
  }
}
