import type { Concept } from '../../domain/conceptMapper'
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { type ConceptSettings, type ConceptSetUi, isOn, NO_SETTINGS } from '../concepts/conceptSetUi'
import { MultiSelectObservations } from './multiSelectObservation'
import { addMoreButtonId, labelOf, newUniqueId, nodeRecord, observe } from './nodeState'
import { TabularObservations } from './tabularObservations'
import {
  type Answer,
  type ConceptSetNodeRecord,
  type ConceptSetTreeNode,
  type ControlType,
  isMultiSelect,
  isPlain,
  isRemoved,
  isTable,
  liveMembersOf,
  type PreviousValue,
  type Problem,
} from './treeNode'
import {
  type AnswerValue,
  answerLabel,
  choiceProblem,
  dateProblem,
  dateTimeProblem,
  isAnswer,
  isOutside,
  isSameAnswer,
  isValue,
  numberProblem,
} from './values'

/** The node of one concept: a leaf that holds a value, or a group of other nodes. */
export class Observation {
  readonly isObservation = true
  readonly uniqueId = newUniqueId()
  readonly concept: Concept
  readonly label: string
  readonly units: Concept['units']
  readonly conceptUIConfig: ConceptSettings
  readonly groupMembers: ConceptSetTreeNode[]
  readonly unlisted: ConceptSetNodeRecord['unlisted']
  readonly uuid: string | undefined
  readonly provider: unknown
  observationDateTime: unknown
  comment: string | null | undefined
  /** Outside the absolute range. A saved value is not looked at until it is written again. */
  erroneousValue: boolean | null | undefined = null
  /** Not drawn among the members of its parent: another node stands for it, or it was removed. */
  hidden = false
  voided = false
  /** These three are for rules to set; `error` is the rule's message. */
  disabled = false
  hide = false
  error: string | undefined = undefined
  showComment = false
  isFocused = false
  scrollToElement = false
  previous?: readonly PreviousValue[]
  conceptSetName?: string
  private held: unknown

  constructor(
    record: ConceptSetNodeRecord,
    private readonly saved: ObservationRecord | undefined,
    private readonly config: ConceptSetUi,
  ) {
    this.concept = record.concept
    this.label = labelOf(record.concept)
    this.units = record.concept.units
    this.groupMembers = record.groupMembers
    this.unlisted = record.unlisted
    this.conceptUIConfig = config[record.concept.name] ?? NO_SETTINGS
    this.uuid = saved?.uuid
    this.provider = saved?.provider
    this.observationDateTime = saved?.observationDateTime
    this.comment = (saved?.comment as string | undefined) ?? null
    this.held = isAnswer(saved?.value) ? { ...saved.value, displayString: answerLabel(saved.value) } : saved?.value
    if (!saved && this.conceptUIConfig.defaultValue !== undefined) this.value = this.conceptUIConfig.defaultValue
    observe(this, 'held', 'comment', 'erroneousValue', 'hidden', 'voided', 'showComment')
  }

  get value(): unknown {
    return this.held ?? undefined
  }

  set value(value: unknown) {
    this.held = value
    this.onValueChanged()
  }

  onValueChanged(): void {
    const { lowAbsolute, hiAbsolute } = this.concept
    if (this.isNumeric())
      this.erroneousValue = this.hasValue() ? isOutside(this.value, lowAbsolute, hiAbsolute) : undefined
  }

  hasValue(): boolean {
    return isValue(this.value)
  }

  atLeastOneValueSet(): boolean {
    if (this.voided) return false
    return this.isGroup() ? this.groupMembers.some(member => member.atLeastOneValueSet()) : this.hasValue()
  }

  getPossibleAnswers(): readonly Answer[] {
    return this.concept.answers ?? []
  }

  hasValueOf(answer: AnswerValue): boolean {
    return isSameAnswer(this.value, answer)
  }

  toggleSelection(answer: AnswerValue): void {
    this.value = this.hasValueOf(answer) ? null : answer
  }

  toggleVoidingOfImage(): void {
    this.voided = !this.voided
  }

  getControlType(): ControlType {
    const { dataType, conceptClass } = this.concept
    const { freeTextAutocomplete, autocomplete, dropdown, grid } = this.conceptUIConfig
    if (this.hidden) return 'hidden'
    if (freeTextAutocomplete) return 'freeTextAutocomplete'
    if (dataType === 'Date' || dataType === 'Numeric') return 'html5InputDataType'
    if (conceptClass === recordNames.imageClassName) return 'image'
    if (conceptClass === recordNames.videoClassName) return 'video'
    if (dataType === 'Text') return 'text'
    if (dataType === 'Coded') return autocomplete ? 'autocomplete' : dropdown ? 'dropdown' : 'buttonselect'
    if (grid) return 'grid'
    return dataType === 'Datetime' ? 'datetime' : 'unknown'
  }

  isGroup(): boolean {
    return this.groupMembers.length > 0
  }

  isNumeric(): boolean {
    return this.concept.dataType === 'Numeric'
  }

  isComputed(): boolean {
    return this.concept.conceptClass === 'Computed'
  }

  /** Drawn as one field, and not as a section or a value that can only be read. */
  isFormElement(): boolean {
    return (!this.concept.set || Boolean(this.conceptUIConfig.grid)) && !this.isComputed()
  }

  isRequired(): boolean {
    return this.conceptUIConfig.required === true && !this.disabled
  }

  isConciseText(): boolean {
    return isOn(this.conceptUIConfig.conciseText)
  }

  canAddMore(): boolean {
    return isOn(this.conceptUIConfig.allowAddMore)
  }

  /** A text is a note in itself, and a file has a place of its own for one. */
  canHaveComment(): boolean {
    const { dataType, conceptClass } = this.concept
    const isFile = conceptClass === recordNames.imageClassName || conceptClass === recordNames.videoClassName
    return !this.conceptUIConfig.disableAddNotes && dataType !== 'Text' && !isFile
  }

  assignAddMoreButtonID(): string {
    return addMoreButtonId(this)
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  /** @param checkRequiredFields The form has a value: an untouched one may stay empty. */
  problem(checkRequiredFields: boolean): Problem | undefined {
    const problem = numberProblem(this.value, this.concept) ?? (this.error ? 'rule' : undefined)
    if (problem || this.hidden) return problem
    if (checkRequiredFields && this.isGroup())
      return liveMembersOf(this).every(member => member.isValid(true)) ? undefined : 'member'
    if (checkRequiredFields && this.isRequired() && !this.hasValue()) return 'required'
    return this.valueProblem()
  }

  /** An empty sibling, for add-more. */
  cloneNew(): Observation {
    const groupMembers = list(this.groupMembers.flatMap(member => this.freshInPlaceOf(member)))
    const clone = new Observation({ concept: this.concept, groupMembers }, undefined, this.config)
    for (const table of this.groupMembers.filter(isTable)) {
      const groups = groupMembers.filter(isPlain).filter(({ concept }) => concept.name === table.concept.name)
      groupMembers.push(new TabularObservations(groups, clone, this.config))
    }
    new MultiSelectObservations(this.config).map(groupMembers)
    clone.disabled = this.disabled
    return clone
  }

  /** A new node of the same concept that holds this answer. */
  withAnswer(answer: unknown): Observation {
    const { concept } = this
    return new Observation({ concept, groupMembers: [] }, { concept, value: answer }, this.config)
  }

  toRecord(): ObservationRecord {
    return nodeRecord(this, this.saved, this.unlisted)
  }

  private valueProblem(): Problem | undefined {
    const { value, conceptUIConfig: settings } = this
    if (this.concept.dataType === 'Date') return this.isComputed() ? undefined : dateProblem(value, settings)
    if (this.concept.dataType === 'Datetime') return this.isComputed() ? undefined : dateTimeProblem(value, settings)
    if (this.erroneousValue) return 'range'
    return this.getControlType() === 'autocomplete' ? choiceProblem(value) : undefined
  }

  /** A table gets a fresh row for each that it has ever had; all the answers of a multi-select field give one node. */
  private freshInPlaceOf(member: ConceptSetTreeNode): ConceptSetTreeNode[] {
    if (isMultiSelect(member)) return [member.cloneMember()]
    const { multiSelect, isTabular } = member.conceptUIConfig
    if (isTable(member) || (multiSelect && isPlain(member)) || (isRemoved(member) && !isTabular)) return []
    return [Object.assign(member.cloneNew(), { hidden: member.hidden })]
  }
}
