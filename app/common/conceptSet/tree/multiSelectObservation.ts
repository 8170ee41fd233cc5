import { observable } from 'mobx'
import type { Concept } from '../../domain/conceptMapper'
import { compareValues } from '../../util/compareValues'
import { groupBy } from '../../util/groupBy'
import { type ConceptSetUi, isOn } from '../concepts/conceptSetUi'
import { ConceptNode } from './conceptNode'
import { mapped } from './nodeState'
import type { NodeKinds } from './treeNode'
import { type ConceptSetTreeNode, type ControlType, isOneOfSeveral, type Problem } from './treeNode'
import { type AnswerValue, answerLabel, answerName, isAnswer, isSameAnswer } from './values'

declare module './treeNode' {
  interface NodeKinds {
    multiSelect: MultiSelectObservation
  }
}

type Observation = NodeKinds['plain']

/**
 * One field for a question with several answers at once. Each answer is an observation of its own, and stands hidden
 * among the parent's members.
 */
export class MultiSelectObservation extends ConceptNode {
  readonly isMultiSelect = true
  /** By the answer's name. A saved answer that is taken back stays here, voided. */
  readonly selectedObs = observable.map<string, Observation>(undefined, { deep: false })
  readonly groupMembers: readonly ConceptSetTreeNode[] = []
  /** An answer that is typed, and can't be chosen yet: the list is on its way. */
  readonly awaited = observable.box('')
  provider: unknown = null
  observationDateTime: unknown = ''
  isFocused = false
  /** With the answer that each was saved with, which it loses when it is voided. */
  private readonly members = new Map<Observation, AnswerValue>()
  private readonly possibleAnswers: readonly Concept[]

  /** @param pattern Any node of the concept, after which those of new answers are made. */
  constructor(
    private readonly pattern: Observation,
    private readonly siblings: ConceptSetTreeNode[],
    private readonly config: ConceptSetUi,
  ) {
    super(pattern.concept, config[pattern.concept.name])
    this.disabled = pattern.disabled
    this.possibleAnswers = pattern.getPossibleAnswers().map(mapped)
  }

  add(member: Observation): void {
    if (isAnswer(member.value)) {
      this.members.set(member, member.value)
      this.selectedObs.set(this.keyOf(member.value), member)
    }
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
    return this.selectedObs.get(this.keyOf(answer))?.voided === false
  }

  selectAnswer(answer: AnswerValue): void {
    const member = this.selectedObs.get(this.keyOf(answer))
    if (member) Object.assign(member, { value: answer, voided: false })
    else {
      const added = this.pattern.withAnswer(answer)
      this.add(added)
      this.siblings.push(added)
    }
  }

  toggleSelection(answer: AnswerValue): void {
    if (this.hasValueOf(answer)) this.unselectAnswer(answer)
    else this.selectAnswer(answer)
  }

  /** Whether anything is chosen, or was when the form was saved. */
  hasValue(): boolean {
    return this.selectedObs.size > 0
  }

  hasNonVoidedValue(): boolean {
    return [...this.selectedObs.values()].some(({ voided }) => !voided)
  }

  atLeastOneValueSet(): boolean {
    return this.getChosenAnswers().length > 0
  }

  getControlType(): ControlType {
    if (!isOn(this.conceptUIConfig.autocomplete)) return 'buttonselect'
    return this.isCoded() ? 'autocompleteMultiSelect' : 'autocomplete'
  }

  isFormElement(): boolean {
    return true
  }

  canHaveComment(): boolean {
    return false
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  problem(checkRequiredFields: boolean): Problem | undefined {
    if (this.error) return 'rule'
    if (this.awaited.get()) return 'awaited'
    return checkRequiredFields && this.isRequired() && !this.hasNonVoidedValue() ? 'required' : undefined
  }

  /** A field without answers, over the same members. */
  cloneNew(): MultiSelectObservation {
    const clone = new MultiSelectObservation(this.pattern, this.siblings, this.config)
    clone.disabled = this.disabled
    return clone
  }

  /** The empty member from which a copy of the parent folds a field of its own. */
  cloneMember(): Observation {
    return Object.assign(this.pattern.cloneNew(), { disabled: this.disabled })
  }

  /** An answer may have been saved under another name: in another language, or before it was renamed. */
  private keyOf(answer: AnswerValue): string {
    return answerName([...this.members.values()].find(held => isSameAnswer(held, answer)) ?? answer)
  }

  /** Two devices may each have saved the answer. All go, or it would be back after the save. */
  private unselectAnswer(answer: AnswerValue): void {
    const key = this.keyOf(answer)
    for (const [member] of [...this.members].filter(([, each]) => this.keyOf(each) === key)) {
      if (member.uuid) Object.assign(member, { value: null, voided: true })
      else {
        this.siblings.splice(this.siblings.indexOf(member), 1)
        this.members.delete(member)
        this.selectedObs.delete(key)
      }
    }
  }
}

export class MultiSelectObservations {
  constructor(private readonly config: ConceptSetUi) {}

  /** Puts one field before the members of each multi-select concept, and hides them. Changes the list in place. */
  map(members: ConceptSetTreeNode[]): void {
    const folded = members.filter(isOneOfSeveral)
    for (const [first, ...others] of groupBy(folded, ({ concept }) => concept.name).values()) {
      if (!first) continue
      const field = new MultiSelectObservation(first, members, this.config)
      for (const member of [first, ...others]) field.add(member)
      members.splice(members.indexOf(first), 0, field)
    }
  }
}
