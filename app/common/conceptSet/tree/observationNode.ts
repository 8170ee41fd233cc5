import type { Concept } from '../../domain/conceptMapper'
import { list } from '../../page/model'
import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { type ConceptSettings, type ConceptSetUi, isOn, NO_SETTINGS } from '../concepts/conceptSetUi'
import type { BooleanObservation } from './booleanObservation'
import { addMoreButtonId, labelOf, newUniqueId, nodeRecord, observe } from './nodeState'
import type { Observation } from './observation'
import { memberOfClass, primaryMember } from './primaryMember'
import {
  type ConceptSetNodeRecord,
  type ControlType,
  isPlain,
  isYesNo,
  type PreviousValue,
  type Problem,
} from './treeNode'
import { choiceProblem, dateProblem, dateTimeProblem, isAnswer, isOutside, nameOrValue, numberProblem } from './values'

type Member = Observation | BooleanObservation

const write = (member: Member | undefined, value: unknown) => member && Object.assign(member, { value, voided: false })
const empty = (member: Member | undefined) =>
  member && Object.assign(member, member.uuid ? { voided: true } : { value: undefined })

/**
 * A small set that is one field: a value with its companions, which say that it is abnormal or unknown, or how long it
 * has lasted. In free-text mode the value is either a chosen answer or typed text, each in a member of its own.
 */
export class ObservationNode {
  readonly isObservationNode = true
  readonly uniqueId = newUniqueId()
  readonly concept: Concept
  readonly label: string
  readonly units: Concept['units']
  readonly conceptUIConfig: ConceptSettings
  readonly groupMembers: ConceptSetNodeRecord['groupMembers']
  readonly abnormalObs: Member | undefined
  readonly unknownObs: Member | undefined
  readonly durationObs: Member | undefined
  readonly uuid: string | undefined
  readonly observationDateTime: unknown
  comment: string | null | undefined
  /** The typed text has been accepted in the place of an answer. */
  markedAsNonCoded: boolean
  hidden = false
  voided = false
  disabled = false
  hide = false
  error: string | undefined = undefined
  showComment = false
  scrollToElement = false
  previous?: readonly PreviousValue[]
  conceptSetName?: string
  private readonly members: readonly Member[]

  constructor(
    private readonly record: ConceptSetNodeRecord,
    private readonly saved: ObservationRecord | undefined,
    private readonly config: ConceptSetUi,
  ) {
    const { concept, groupMembers } = record
    this.concept = concept
    this.label = labelOf(concept)
    this.units = concept.units
    this.groupMembers = groupMembers
    this.members = groupMembers.filter(member => isPlain(member) || isYesNo(member))
    this.conceptUIConfig = config[concept.name] ?? config[groupMembers[0]?.concept.name ?? ''] ?? NO_SETTINGS
    this.abnormalObs = memberOfClass(this.members, recordNames.abnormalConceptClassName)
    this.unknownObs = memberOfClass(this.members, recordNames.unknownConceptClassName)
    this.durationObs = memberOfClass(this.members, recordNames.durationConceptClassName)
    this.markedAsNonCoded = Boolean(this.primaryObs.uuid) && this.primaryObs.concept.dataType !== 'Coded'
    this.uuid = saved?.uuid
    this.observationDateTime = saved?.observationDateTime
    this.comment = (saved?.comment as string | undefined) ?? null
    if (!saved) this.value = this.conceptUIConfig.defaultValue
    observe(this, 'comment', 'markedAsNonCoded', 'hidden', 'voided', 'showComment')
  }

  /** Chosen anew at each read. */
  get primaryObs(): Member {
    if (this.isFreeText) {
      const [coded, text] = [this.codedMember, this.nonCodedMember]
      return text && typeof text.value === 'string' && !text.voided ? text : coded
    }
    const primary = primaryMember(this.members)
    if (!primary) throw new Error(`Configuration Error: Concept '${this.concept.name}' has no set members.`)
    return primary
  }

  /** An answer reads as its name. */
  get value(): unknown {
    return nameOrValue(this.primaryObs.value)
  }

  set value(value: unknown) {
    if (!this.isFreeText) write(this.primaryObs, value)
    else {
      const isCoded = value === null || isAnswer(value)
      write(isCoded ? this.codedMember : this.nonCodedMember, value)
      empty(isCoded ? this.nonCodedMember : this.codedMember)
      if (isCoded) this.markedAsNonCoded = false
    }
    this.onValueChanged()
  }

  /** The companions follow the value. */
  onValueChanged(): void {
    const { primaryObs: primary, abnormalObs, unknownObs, durationObs } = this
    const hasValue = primary.hasValue()
    if (abnormalObs && !hasValue) Object.assign(abnormalObs, { value: undefined, erroneousValue: undefined })
    if (abnormalObs && hasValue && this.isNumeric()) this.setAbnormal(abnormalObs)
    if (durationObs && !hasValue) durationObs.value = undefined
    if (unknownObs && primary.atLeastOneValueSet()) unknownObs.value = false
    else if (unknownObs && !unknownObs.value) unknownObs.value = undefined
    // The save stamps the time of the change.
    primary.observationDateTime = null
  }

  toggleAbnormal(): void {
    if (this.abnormalObs) this.abnormalObs.value = !this.abnormalObs.value
  }

  toggleUnknown(): void {
    if (this.unknownObs) this.unknownObs.value = this.unknownObs.value ? undefined : true
  }

  markAsNonCoded(): void {
    this.markedAsNonCoded = !this.markedAsNonCoded
  }

  getCodedConcept(): Concept {
    return this.codedMember.concept
  }

  getControlType(): ControlType {
    const { dataType } = this.primaryObs.concept
    if (this.isFreeText) return 'freeTextAutocomplete'
    if (this.conceptUIConfig.autocomplete) return 'autocomplete'
    if (dataType === 'Date' || dataType === 'Numeric' || dataType === 'Datetime') return 'html5InputDataType'
    if (dataType === 'Text') return 'text'
    return this.conceptUIConfig.dropdown ? 'dropdown' : 'buttonselect'
  }

  atLeastOneValueSet(): boolean {
    return !this.voided && this.primaryObs.hasValue()
  }

  isNumeric(): boolean {
    return this.primaryObs.concept.dataType === 'Numeric'
  }

  isComputed(): boolean {
    return this.primaryObs.concept.conceptClass === 'Computed'
  }

  isRequired(): boolean {
    return this.conceptUIConfig.required === true && !this.disabled
  }

  isConciseText(): boolean {
    return this.conceptUIConfig.conciseText === true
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

  /** The value needs a duration, and has none. */
  doesNotHaveDuration(): boolean {
    const isAskedFor = this.conceptUIConfig.durationRequired && this.primaryObs.hasValue()
    return Boolean(isAskedFor && this.durationObs) && !(Number(this.durationObs?.value) > 0)
  }

  isValidFreeTextAutocomplete(): boolean {
    return this.primaryObs.concept.dataType === 'Coded' || !this.primaryObs.hasValue() || this.markedAsNonCoded
  }

  isValid(checkRequiredFields: boolean): boolean {
    return !this.problem(checkRequiredFields)
  }

  /** The error of a rule is none of these. */
  problem(checkRequiredFields: boolean): Problem | undefined {
    const { primaryObs: primary, durationObs } = this
    if (checkRequiredFields && this.isRequired() && !primary.hasValue()) return 'required'
    if (checkRequiredFields && this.isFreeText && !this.isValidFreeTextAutocomplete()) return 'unaccepted'
    const isDurationWrong = this.doesNotHaveDuration() || (durationObs?.hasValue() && !(Number(durationObs.value) >= 0))
    return this.valueProblem() ?? (isDurationWrong ? 'duration' : undefined)
  }

  /** An empty sibling, for add-more. It starts enabled. */
  cloneNew(): ObservationNode {
    const groupMembers: ConceptSetNodeRecord['groupMembers'] = list(this.members.map(member => member.cloneNew()))
    return new ObservationNode({ concept: this.concept, groupMembers }, undefined, this.config)
  }

  toRecord(): ObservationRecord {
    return nodeRecord(this, this.saved, this.record.unlisted)
  }

  private valueProblem(): Problem | undefined {
    const { value, concept, erroneousValue, conceptUIConfig } = this.primaryObs
    const problem = numberProblem(value, concept)
    if (problem) return problem
    if (concept.dataType === 'Date') return this.isComputed() ? undefined : dateProblem(value, conceptUIConfig)
    if (concept.dataType === 'Datetime')
      return this.isComputed() ? undefined : dateTimeProblem(value, this.conceptUIConfig)
    if (erroneousValue || this.abnormalObs?.erroneousValue) return 'range'
    return this.getControlType() === 'autocomplete' ? choiceProblem(value) : undefined
  }

  private setAbnormal(abnormalObs: Member): void {
    const { lowAbsolute, hiAbsolute, lowNormal, hiNormal } = this.primaryObs.concept
    abnormalObs.value = isOutside(this.value, lowNormal, hiNormal)
    abnormalObs.erroneousValue = isOutside(this.value, lowAbsolute, hiAbsolute)
  }

  private get isFreeText(): boolean {
    const { autocomplete, codedConceptName, nonCodedConceptName } = this.conceptUIConfig
    return Boolean(autocomplete && codedConceptName && nonCodedConceptName)
  }

  private get codedMember(): Member {
    const { codedConceptName: name } = this.conceptUIConfig
    const member = this.members.find(({ concept }) => concept.name === name)
    if (!member)
      throw new Error(`Configuration Error: Concept '${name}' is not a set member of '${this.concept.name}'.`)
    return member
  }

  private get nonCodedMember(): Member | undefined {
    return this.members.find(({ concept }) => concept.name === this.conceptUIConfig.nonCodedConceptName)
  }
}
