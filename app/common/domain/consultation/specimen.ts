import { model } from '../../page/model'
import type { NamedRecord } from '../../records/common'
import type { ObservationRecord } from '../../records/encounter'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { SpecimenTypeObservation } from './specimenTypeObservation'

/** A type that is not listed, and is named in free text. */
const OTHER = 'Other'

type Trees = ObservationRecord | readonly ObservationRecord[] | null

/** A specimen as it travels in an encounter. */
export interface SpecimenRecord {
  readonly uuid?: string
  readonly existingObs?: string
  readonly dateCollected?: DateValue
  readonly identifier?: string | null
  readonly type?: NamedRecord | null
  readonly typeFreeText?: string | null
  readonly sample?: { readonly additionalAttributes?: Trees } | null
  readonly report?: { readonly results?: Trees } | null
  readonly voided?: boolean
}

const listOf = (trees: Trees | undefined): readonly ObservationRecord[] => (trees ? [trees].flat() : [])

const emptied = (observation: ObservationRecord): ObservationRecord => ({
  ...observation,
  value: undefined,
  groupMembers: observation.groupMembers?.map(emptied),
})

/** A sample that was taken for bacteriology, with what was reported of it. */
export class Specimen {
  readonly uuid: string | undefined
  readonly existingObs: string | undefined
  /** The day, as "2026-03-14". */
  dateCollected: string | null | undefined
  identifier: string | null | undefined
  type: NamedRecord | null | undefined
  typeFreeText: string | null | undefined
  sample: { readonly additionalAttributes: readonly ObservationRecord[] }
  report: { readonly results: readonly ObservationRecord[] }
  voided: boolean | undefined = undefined
  readonly typeObservation: SpecimenTypeObservation
  /** Set by an editor after a check has failed. */
  hasIllegalDateCollected = false
  hasIllegalType = false
  hasIllegalTypeFreeText = false

  constructor(record: SpecimenRecord = {}, allSamples?: readonly NamedRecord[]) {
    this.uuid = record.uuid
    this.existingObs = record.existingObs
    this.dateCollected = DateUtil.getDateWithoutTime(record.dateCollected) ?? undefined
    this.identifier = record.identifier
    this.type = record.type
    this.typeFreeText = record.typeFreeText
    this.sample = { ...record.sample, additionalAttributes: listOf(record.sample?.additionalAttributes) }
    this.report = { ...record.report, results: listOf(record.report?.results) }
    this.typeObservation = new SpecimenTypeObservation(this, allSamples)
    model(this)
  }

  /** Begun, but not complete. */
  isDirty(): boolean {
    const { dateCollected, type } = this
    if (!dateCollected && !type) return Boolean(this.identifier) || this.isAdditionalAttriburtesFilled()
    return !dateCollected || !type || (type.name === OTHER && !this.typeFreeText)
  }

  isEmpty(): boolean {
    return !this.dateCollected && !this.identifier && !this.type && !this.typeFreeText
  }

  atLeastOneResult(): boolean {
    return Boolean(this.report.results[0]?.value)
  }

  isDateCollectedDirty(): boolean {
    return !this.dateCollected && this.hasIllegalDateCollected
  }

  isTypeDirty(): boolean {
    return !this.type && this.hasIllegalType
  }

  isTypeFreeTextDirty(): boolean {
    return !this.typeFreeText && this.hasIllegalTypeFreeText
  }

  isAdditionalAttriburtesFilled(): boolean {
    return this.sample.additionalAttributes[0]?.groupMembers?.some(({ value }) => value) ?? false
  }

  isExistingSpecimen(): boolean {
    return Boolean(this.uuid)
  }

  voidIfEmpty(): boolean {
    const isGone = this.isEmpty() && this.isExistingSpecimen()
    if (isGone) this.setMandatoryFieldsBeforeSavingVoidedSpecimen()
    return isGone
  }

  /** The server wants date and type of a voided specimen too. */
  setMandatoryFieldsBeforeSavingVoidedSpecimen(): void {
    this.voided = true
    this.dateCollected = this.typeObservation.dateCollected
    this.type = this.typeObservation.type
    this.sample = { ...this.sample, additionalAttributes: this.sample.additionalAttributes.map(emptied) }
    this.report = { ...this.report, results: this.report.results.map(emptied) }
  }
}
