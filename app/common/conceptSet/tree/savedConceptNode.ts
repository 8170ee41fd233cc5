import type { Concept } from '../../domain/conceptMapper'
import { isUnreadable } from '../../ui/numbers/typedNumbers'
import type { ConceptSettings } from '../concepts/conceptSetUi'
import { ConceptNode } from './conceptNode'
import type { ControlType, Problem } from './treeNode'
import { choiceProblem, dateProblem, dateTimeProblem, hasForbiddenDecimal } from './values'

interface Saved {
  readonly uuid?: string | undefined
  readonly comment?: unknown
  readonly observationDateTime?: unknown
}

let lastId = 0

/** What the kinds of node share that are each saved as one observation. */
export abstract class SavedConceptNode extends ConceptNode {
  readonly uniqueId = `observation_${++lastId}`
  readonly units: Concept['units']
  readonly uuid: string | undefined
  observationDateTime: unknown
  declare comment: string | null | undefined
  declare showComment: boolean
  /** Typed text has been accepted in the place of an answer. */
  declare markedAsNonCoded: boolean
  scrollToElement = false
  conceptSetName?: string
  private readonly savedComment: unknown

  constructor(concept: Concept, settings: ConceptSettings | undefined, saved: Saved | undefined) {
    super(concept, settings)
    this.units = concept.units
    this.uuid = saved?.uuid
    this.observationDateTime = saved?.observationDateTime
    this.savedComment = saved?.comment
    this.comment = (saved?.comment as string | undefined) ?? null
  }

  abstract get value(): unknown
  abstract set value(value: unknown)
  abstract getControlType(): ControlType
  /** @param checkRequiredFields The form has a value: an untouched one may stay empty. */
  abstract problem(checkRequiredFields: boolean): Problem | undefined

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  markAsNonCoded(): void {
    this.markedAsNonCoded = !this.markedAsNonCoded
  }

  canHaveComment(): boolean {
    return !this.conceptUIConfig.disableAddNotes
  }

  /** What is typed only finds an answer, and is none itself. */
  isChosen(): boolean {
    return this.getControlType() === 'autocomplete'
  }

  assignAddMoreButtonID(): string {
    return `${this.concept.name.toLowerCase().replaceAll(' ', '_')}_addmore_${this.uniqueId}`
  }

  isValidNumeric(): boolean {
    return !hasForbiddenDecimal(this.value, this.valueConcept)
  }

  isValidNumericValue(): boolean {
    return !isUnreadable(this.value)
  }

  isValidDate(): boolean {
    return this.isComputed() || !dateProblem(this.value, this.conceptUIConfig)
  }

  hasInvalidDateTime(): boolean {
    return !this.isComputed() && Boolean(dateTimeProblem(this.value, this.conceptUIConfig))
  }

  /** A note that was written beside no value. The server keeps none without one; a saved note goes with its value. */
  protected isNoteAlone(hasValue: boolean): boolean {
    return Boolean(this.comment?.trim()) && this.comment !== this.savedComment && !hasValue
  }

  /** @param holder The node that holds the value: this one, or a member of it. */
  protected valueProblem(holder: SavedConceptNode, isOutOfRange: boolean): Problem | undefined {
    const { value, conceptUIConfig } = holder
    if (this.getDataTypeName() === 'Date') return holder.isValidDate() ? undefined : dateProblem(value, conceptUIConfig)
    if (this._isDateTimeDataType())
      return this.hasInvalidDateTime() ? dateTimeProblem(value, this.conceptUIConfig) : undefined
    if (isOutOfRange) return 'range'
    return this.isChosen() ? choiceProblem(value) : undefined
  }
}
