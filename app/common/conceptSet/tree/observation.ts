import type { Concept } from '../../domain/conceptMapper'
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import { recordNames } from '../../util/constants/constants'
import { type ConceptSetUi, isOn } from '../concepts/conceptSetUi'
import { ConceptNode } from './conceptNode'
import { MultiSelectObservations } from './multiSelectObservation'
import { addMoreButtonId, defaultValueOf, isNoteAlone, newUniqueId, nodeRecord } from './nodeState'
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
  type Problem,
} from './treeNode'
import {
  type AnswerValue,
  answerLabel,
  choiceProblem,
  dateProblem,
  dateTimeProblem,
  hasForbiddenDecimal,
  isAnswer,
  isOutside,
  isSameAnswer,
  isValue,
  nameOrValue,
  numberProblem,
} from './values'

declare module './treeNode' {
  interface NodeKinds {
    plain: Observation
  }
}

/** The node of one concept: a leaf that holds a value, or a group of other nodes. */
export class Observation extends ConceptNode {
  readonly isObservation = true
  readonly uniqueId = newUniqueId()
  readonly units: Concept['units']
  readonly groupMembers: ConceptSetTreeNode[]
  readonly unlisted: ConceptSetNodeRecord['unlisted']
  readonly uuid: string | undefined
  readonly provider: unknown
  observationDateTime: unknown
  declare comment: string | null | undefined
  declare showComment: boolean
  /** Outside the absolute range. A saved value is not looked at until it is written again. */
  declare erroneousValue: boolean | null | undefined
  declare markedAsNonCoded: boolean
  declare private held: unknown
  isFocused = false
  scrollToElement = false
  conceptSetName?: string

  constructor(
    record: ConceptSetNodeRecord,
    private readonly saved: ObservationRecord | undefined,
    private readonly config: ConceptSetUi,
  ) {
    super(record.concept, config[record.concept.name])
    this.units = record.concept.units
    this.groupMembers = record.groupMembers
    this.unlisted = record.unlisted
    this.uuid = saved?.uuid
    this.provider = saved?.provider
    this.observationDateTime = saved?.observationDateTime
    this.comment = (saved?.comment as string | undefined) ?? null
    this.held = isAnswer(saved?.value) ? { ...saved.value, displayString: answerLabel(saved.value) } : saved?.value
    if (!saved && this.conceptUIConfig.defaultValue !== undefined)
      this.value = defaultValueOf(this.conceptUIConfig, this.concept)
  }

  get value(): unknown {
    return this.held ?? undefined
  }

  set value(value: unknown) {
    this.held = value
    this.onValueChanged()
  }

  get autocompleteValue(): unknown {
    return nameOrValue(this.value)
  }

  set autocompleteValue(value: unknown) {
    this.value = value
  }

  onValueChanged(): void {
    if (this.isNumeric()) this.setErroneousValue()
  }

  setErroneousValue(): void {
    const { lowAbsolute, hiAbsolute } = this.concept
    this.erroneousValue = this.hasValue() ? isOutside(this.value, lowAbsolute, hiAbsolute) : undefined
  }

  hasValue(): boolean {
    return isValue(this.value)
  }

  atLeastOneValueSet(): boolean {
    if (this.isVoided()) return false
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

  markAsNonCoded(): void {
    this.markedAsNonCoded = !this.markedAsNonCoded
  }

  getControlType(): ControlType {
    const { freeTextAutocomplete, autocomplete, dropdown } = this.conceptUIConfig
    if (this.hidden) return 'hidden'
    if (freeTextAutocomplete) return 'freeTextAutocomplete'
    if (this.isHtml5InputDataType()) return 'html5InputDataType'
    if (this.isImage()) return 'image'
    if (this.isVideo()) return 'video'
    if (this.isText()) return 'text'
    if (this.isCoded()) return autocomplete ? 'autocomplete' : dropdown ? 'dropdown' : 'buttonselect'
    if (this.isGrid()) return 'grid'
    return this.isDatetime() ? 'datetime' : 'unknown'
  }

  isGroup(): boolean {
    return this.groupMembers.length > 0
  }

  isVoided(): boolean {
    return this.voided
  }

  isHtml5InputDataType(): boolean {
    return this.getDataTypeName() === 'Date' || this.isNumeric()
  }

  isDatetime(): boolean {
    return this._isDateTimeDataType()
  }

  isImage(): boolean {
    return this.concept.conceptClass === recordNames.imageClassName
  }

  isVideo(): boolean {
    return this.concept.conceptClass === recordNames.videoClassName
  }

  isGrid(): boolean {
    return Boolean(this.conceptUIConfig.grid)
  }

  /** Drawn as one field, and not as a section or a value that can only be read. */
  isFormElement(): boolean {
    return (!this.concept.set || this.isGrid()) && !this.isComputed()
  }

  isConciseText(): boolean {
    return isOn(this.conceptUIConfig.conciseText)
  }

  /** A text is a note in itself, and a file has a place of its own for one. */
  canHaveComment(): boolean {
    return !this.conceptUIConfig.disableAddNotes && !this.isText() && !this.isImage() && !this.isVideo()
  }

  assignAddMoreButtonID(): string {
    return addMoreButtonId(this)
  }

  isValidNumeric(): boolean {
    return !hasForbiddenDecimal(this.value, this.concept)
  }

  isValidNumericValue(): boolean {
    return !isUnreadable(this.value)
  }

  isValueInAbsoluteRange(): boolean {
    const isInRange = (member: ConceptSetTreeNode) =>
      !('isValueInAbsoluteRange' in member) || member.isValueInAbsoluteRange()
    return !this.erroneousValue && liveMembersOf(this).every(isInRange)
  }

  isValidDate(): boolean {
    return this.isComputed() || !dateProblem(this.value, this.conceptUIConfig)
  }

  hasInvalidDateTime(): boolean {
    return !this.isComputed() && Boolean(dateTimeProblem(this.value, this.conceptUIConfig))
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  /** @param checkRequiredFields The form has a value: an untouched one may stay empty. */
  problem(checkRequiredFields: boolean): Problem | undefined {
    const problem = numberProblem(this.value, this.concept) ?? (this.error ? 'rule' : undefined)
    if (problem || this.hidden) return problem
    if (!this.voided && isNoteAlone(this, this.saved?.comment, this.atLeastOneValueSet())) return 'noteAlone'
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
    if (this.concept.dataType === 'Date') return this.isValidDate() ? undefined : dateProblem(value, settings)
    if (this.isDatetime()) return this.hasInvalidDateTime() ? dateTimeProblem(value, settings) : undefined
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
