import type { Concept } from '../../domain/conceptMapper'
import type { ObservationRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import type { ConceptSetUi } from '../concepts/conceptSetUi'
import type { BooleanObservation } from './booleanObservation'
import { defaultValueOf, nodeRecord } from './nodeState'
import type { Observation } from './observation'
import { memberOfClass, primaryMember } from './primaryMember'
import { SavedConceptNode } from './savedConceptNode'
import { type Answer, type ConceptSetNodeRecord, type ControlType, isPlain, isYesNo, type Problem } from './treeNode'
import { isAnswer, isOutside, nameOrValue, numberProblem } from './values'

declare module './treeNode' {
  interface NodeKinds {
    details: ObservationNode
  }
}

type Member = Observation | BooleanObservation

const write = (member: Member | undefined, value: unknown) => member && Object.assign(member, { value, voided: false })
const empty = (member: Member | undefined) =>
  member && Object.assign(member, member.uuid ? { voided: true } : { value: undefined })

/**
 * A small set that is one field: a value with its companions, which say that it is abnormal or unknown, or how long it
 * has lasted. In free-text mode the value is either a chosen answer or typed text, each in a member of its own.
 */
export class ObservationNode extends SavedConceptNode {
  readonly isObservationNode = true
  readonly groupMembers: ConceptSetNodeRecord['groupMembers']
  readonly abnormalObs: Member | undefined
  readonly unknownObs: Member | undefined
  readonly durationObs: Member | undefined
  private readonly members: readonly Member[]

  constructor(
    private readonly record: ConceptSetNodeRecord,
    private readonly saved: ObservationRecord | undefined,
    private readonly config: ConceptSetUi,
  ) {
    const { concept, groupMembers } = record
    super(concept, config[concept.name] ?? config[groupMembers[0]?.concept.name ?? ''], saved)
    this.groupMembers = groupMembers
    this.members = groupMembers.filter(member => isPlain(member) || isYesNo(member))
    this.abnormalObs = memberOfClass(this.members, recordNames.abnormalConceptClassName)
    this.unknownObs = memberOfClass(this.members, recordNames.unknownConceptClassName)
    this.durationObs = memberOfClass(this.members, recordNames.durationConceptClassName)
    this.markedAsNonCoded = Boolean(this.primaryObs.uuid) && !this.isCoded()
    const settings = this.conceptUIConfig
    if (!saved) this.value = this.isFreeText ? settings.defaultValue : defaultValueOf(settings, this.valueConcept)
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
    const { primaryObs: primary } = this
    if (this.isNumeric() || !primary.hasValue()) this.setAbnormal()
    this.setUnknown()
    // The save stamps the time of the change.
    primary.observationDateTime = null
  }

  setAbnormal(): void {
    const { abnormalObs, primaryObs: primary } = this
    if (!abnormalObs) return
    const { lowAbsolute, hiAbsolute, lowNormal, hiNormal } = primary.concept
    abnormalObs.value = primary.hasValue() ? isOutside(this.value, lowNormal, hiNormal) : undefined
    abnormalObs.erroneousValue = primary.hasValue() ? isOutside(this.value, lowAbsolute, hiAbsolute) : undefined
  }

  setUnknown(): void {
    const { unknownObs } = this
    if (unknownObs && this.primaryObs.atLeastOneValueSet()) unknownObs.value = false
    else if (unknownObs && !unknownObs.value) unknownObs.value = undefined
  }

  /** A duration goes with its value, but not while that is erased to be typed anew. */
  endDuration(): void {
    if (this.durationObs && !this.primaryObs.hasValue()) this.durationObs.value = undefined
  }

  toggleAbnormal(): void {
    if (this.abnormalObs) this.abnormalObs.value = !this.abnormalObs.value
  }

  toggleUnknown(): void {
    if (this.unknownObs) this.unknownObs.value = this.unknownObs.value ? undefined : true
  }

  getPossibleAnswers(): readonly Answer[] {
    return this.valueConcept.answers ?? []
  }

  getCodedConcept(): Concept {
    return this.codedMember.concept
  }

  getControlType(): ControlType {
    if (this.isFreeText) return 'freeTextAutocomplete'
    if (this.conceptUIConfig.autocomplete) return 'autocomplete'
    if (this.isHtml5InputDataType()) return 'html5InputDataType'
    if (this.isText()) return 'text'
    return this.conceptUIConfig.dropdown ? 'dropdown' : 'buttonselect'
  }

  atLeastOneValueSet(): boolean {
    return !this.voided && this.primaryObs.hasValue()
  }

  /** It is drawn and validated as one field. */
  isGroup(): boolean {
    return false
  }

  isHtml5InputDataType(): boolean {
    return this.getDataTypeName() === 'Date' || this.isNumeric() || this._isDateTimeDataType()
  }

  isConciseText(): boolean {
    return this.conceptUIConfig.conciseText === true
  }

  isDurationRequired(): boolean {
    return Boolean(this.conceptUIConfig.durationRequired) && this.primaryObs.hasValue()
  }

  doesNotHaveDuration(): boolean {
    return Boolean(this.conceptUIConfig.durationRequired && this.durationObs) && !(Number(this.durationObs?.value) > 0)
  }

  isValueInAbsoluteRange(): boolean {
    return !this.abnormalObs?.erroneousValue
  }

  isValidFreeTextAutocomplete(): boolean {
    return this.isCoded() || !this.primaryObs.hasValue() || this.markedAsNonCoded
  }

  /** The error of a rule is none of these. */
  problem(checkRequiredFields: boolean): Problem | undefined {
    const { primaryObs: primary, durationObs } = this
    if (checkRequiredFields && this.isRequired() && !primary.hasValue()) return 'required'
    if (this.isNoteAlone(primary.hasValue() || this.unknownObs?.value === true)) return 'noteAlone'
    if (checkRequiredFields && this.isFreeText && !this.isValidFreeTextAutocomplete()) return 'unaccepted'
    const isImpossible = durationObs?.hasValue() && (durationObs.erroneousValue || !(Number(durationObs.value) >= 0))
    const isDurationWrong = isImpossible || (this.isDurationRequired() && this.doesNotHaveDuration())
    const isOutOfRange = primary.erroneousValue || !this.isValueInAbsoluteRange()
    return (
      numberProblem(primary.value, primary.concept) ??
      this.valueProblem(primary, isOutOfRange) ??
      (isDurationWrong ? 'duration' : undefined)
    )
  }

  /** An empty sibling, for add-more. It starts enabled. */
  cloneNew(): ObservationNode {
    const groupMembers = this.members.map(member => member.cloneNew())
    return new ObservationNode({ concept: this.concept, groupMembers }, undefined, this.config)
  }

  /** What a form begins with beside a value, such as a duration, says nothing alone. */
  toRecord(): ObservationRecord {
    const record = nodeRecord(this, this.saved, this.record.unlisted)
    const isSaid = this.uuid || this.primaryObs.hasValue() || this.unknownObs?.value
    return isSaid ? record : { ...record, groupMembers: [] }
  }

  override get valueConcept(): Concept {
    return this.primaryObs.concept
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
