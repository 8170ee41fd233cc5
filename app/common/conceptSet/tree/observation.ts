/*
 * Holds the value of one concept in a form tree, or the members of a group, and tells the drawing
 * and saving code which control it needs, what is wrong with it and what record it yields. Writes
 * through value or autocompleteValue run onValueChanged(), which refreshes the range mark of
 * numeric nodes; problem() and isValueInAbsoluteRange() read that mark later. The record saved
 * earlier is kept beside the held value, and toRecord() hands it on with the node. Copies come
 * from cloneNew() for a whole group, and from emptied() and withAnswer() for a single field.
 */
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { type ConceptSetUi, isOn } from '../concepts/conceptSetUi'
import { MultiSelectObservations } from './multiSelectObservation'
import { defaultValueOf, nodeRecord, placeIn } from './nodeState'
import { SavedConceptNode } from './savedConceptNode'
import { TabularObservations } from './tabularObservations'
import {
  type Answer,
  type ConceptSetNodeRecord,
  type ConceptSetTreeNode,
  type ControlType,
  isMultiSelect,
  isOneOfSeveral,
  isPlain,
  isRemoved,
  isRow,
  isTable,
  liveMembersOf,
  type Problem,
} from './treeNode'
import {
  type AnswerValue,
  answerLabel,
  isAnswer,
  isOutside,
  isSameAnswer,
  isValue,
  nameOrValue,
  numberProblem,
} from './values'

/**
 * Declaration merging adds this class to the node kinds of treeNode as plain. It concerns types
 * alone and leaves nothing at run time.
 */
declare module './treeNode' {
  interface NodeKinds {
    plain: Observation
  }
}

/** The node of one concept: a leaf that holds a value, or a group of other nodes. */
export class Observation extends SavedConceptNode {
  readonly isObservation = true
  readonly groupMembers: ConceptSetTreeNode[]
  readonly unlisted: ConceptSetNodeRecord['unlisted']
  readonly provider: unknown
  /** Outside the absolute range. A saved value is not looked at until it is written again. */
  declare erroneousValue: boolean | null | undefined
  /**
   * With declare no class field is emitted, so this and erroneousValue get no initial undefined
   * here. The constructor assigns held; the range mark first appears when a numeric value is
   * written.
   */
  declare private held: unknown
  isFocused = false

  constructor(
    record: ConceptSetNodeRecord,
    private readonly saved: ObservationRecord | undefined,
    private readonly config: ConceptSetUi,
  ) {
    super(record.concept, config[record.concept.name], saved)
    // The array is shared with the caller and not copied. cloneNew() relies on this when it adds
    // tables after the clone has been built.
    this.groupMembers = record.groupMembers
    this.unlisted = record.unlisted
    this.provider = saved?.provider
    // Assigned directly and not through the setter, so that loading does not mark a saved value as
    // out of range. An answer is copied before its label is added, which leaves the saved record
    // unchanged.
    this.held = isAnswer(saved?.value) ? { ...saved.value, displayString: answerLabel(saved.value) } : saved?.value
    // A default applies only where there is no record at all; a record without a value also
    // prevents it. It goes through the setter, so a numeric default is checked against the range.
    if (!saved && this.conceptUIConfig.defaultValue !== undefined)
      this.value = defaultValueOf(this.conceptUIConfig, this.concept)
  }

  get value(): unknown {
    // A cleared field holds null but reads as undefined, while 0 and false come through.
    return this.held ?? undefined
  }

  set value(value: unknown) {
    this.held = value
    this.onValueChanged()
  }

  /** An answer reads as its name. */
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
    // Clearing the value also clears the mark. With an upper limit of 1440, writing 2880 sets it
    // to true.
    this.erroneousValue = this.hasValue() ? isOutside(this.value, lowAbsolute, hiAbsolute) : undefined
  }

  hasValue(): boolean {
    return isValue(this.value)
  }

  atLeastOneValueSet(): boolean {
    if (this.isVoided()) return false
    // A group is judged by its members, at any depth, and not by a value of its own. A voided node
    // counts as empty with all that is below it.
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

  /**
   * The order decides: hidden beats everything, and freeTextAutocomplete comes before the data
   * type, so even a numeric field can be drawn that way.
   */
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

  override isChosen(): boolean {
    // Being coded matters here: Posture with free text refuses 'Sit' as unchosen, whereas the text
    // field Daily Work may keep 'Weaver'.
    return super.isChosen() || (this.isCoded() && this.getControlType() === 'freeTextAutocomplete')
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
  override canHaveComment(): boolean {
    return super.canHaveComment() && !this.isText() && !this.isImage() && !this.isVideo()
  }

  isValueInAbsoluteRange(): boolean {
    const isInRange = (member: ConceptSetTreeNode) =>
      !('isValueInAbsoluteRange' in member) || member.isValueInAbsoluteRange()
    return !this.erroneousValue && liveMembersOf(this).every(isInRange)
  }

  problem(checkRequiredFields: boolean): Problem | undefined {
    const problem = numberProblem(this.value, this.concept) ?? (this.error ? 'rule' : undefined)
    // A bad number or a failed rule is reported even on a hidden field. The checks below, such as
    // the one for required fields, are skipped for it.
    if (problem || this.hidden) return problem
    if (!this.voided && this.isNoteAlone(this.atLeastOneValueSet())) return 'noteAlone'
    // With the flag set, the members settle the result for a group and its own required setting is
    // not reached. Without the flag the members are not asked here.
    if (checkRequiredFields && this.isGroup())
      return liveMembersOf(this).every(member => member.isValid(true)) ? undefined : 'member'
    if (checkRequiredFields && this.isRequired() && !this.hasValue()) return 'required'
    return this.valueProblem(this, Boolean(this.erroneousValue))
  }

  /** An empty sibling, for add-more. */
  cloneNew(): Observation {
    const groupMembers = list(this.groupMembers.flatMap(member => this.freshInPlaceOf(member)))
    const clone = new Observation({ concept: this.concept, groupMembers }, undefined, this.config)
    // Tables come last because each needs the finished clone and the fresh rows, which it picks
    // out by concept name. Pushing here also fills the clone's own member list, as both are the
    // same array.
    for (const table of this.groupMembers.filter(isTable)) {
      const groups = groupMembers.filter(isPlain).filter(({ concept }) => concept.name === table.concept.name)
      groupMembers.push(new TabularObservations(groups, clone, this.config))
    }
    new MultiSelectObservations(this.config).map(groupMembers)
    clone.disabled = this.disabled
    return clone
  }

  /** A new node of the same concept that holds nothing, not even what a field begins with. */
  emptied(): Observation {
    return this.holding({})
  }

  /** One more answer to the same question. It stands in the same field of a data-defined form. */
  withAnswer(answer: unknown): Observation {
    return this.holding({ ...(this.saved && placeIn(this.saved)), value: answer })
  }

  toRecord(): ObservationRecord {
    return nodeRecord(this, this.saved, this.unlisted)
  }

  private holding(content: Partial<ObservationRecord>): Observation {
    const { concept } = this
    // Passing a record, even one with only a concept, makes the constructor skip the default
    // value. That is how emptied() gets a node that is really empty.
    return new Observation({ concept, groupMembers: [] }, { concept, ...content }, this.config)
  }

  /** A table gets a fresh row for each that it has ever had; all the answers of a multi-select field give one node. */
  private freshInPlaceOf(member: ConceptSetTreeNode): ConceptSetTreeNode[] {
    if (isMultiSelect(member)) return [member.cloneMember()]
    // Tables are left out because cloneNew() builds them anew around their rows, and single
    // answers because the multi-select node stands for them. Removed members are dropped too,
    // except rows.
    if (isTable(member) || isOneOfSeveral(member) || (isRemoved(member) && !isRow(member))) return []
    return [Object.assign(member.cloneNew(), { hidden: member.hidden })]
  }
}
