import type { ObservationRecord } from '../records/encounter'
import { holdsValue } from './merge/observations/observationContent'

/** An observation as it was saved, or one that is being edited and can say what it would save. */
export type ObservationSource = ObservationRecord | { toRecord(): ObservationRecord }

/** What a copy can say of itself. They are not its own fields, so none is stored or sent. */
interface Predicates {
  isNew(): boolean
  isExisting(): boolean
  hasValue(): boolean
  hasMemberWithValue(): boolean
  isGroup(): boolean
  isLeaf(): boolean
  isGroupWithOnlyVoidedMembers(): boolean
  isLeafNodeWithOutValue(): boolean
  canBeVoided(): boolean
}

/** A copy that the filter has made. */
export interface FilteredObservation extends ObservationRecord, Predicates {
  readonly groupMembers: readonly FilteredObservation[]
}

export const recordOf = (source: ObservationSource): ObservationRecord =>
  typeof source.toRecord === 'function' ? source.toRecord() : (source as ObservationRecord)

const predicates: Predicates & ThisType<FilteredObservation> = {
  isNew() {
    return !this.uuid
  },
  isExisting() {
    return !this.isNew()
  },
  hasValue() {
    return holdsValue(this.value)
  },
  hasMemberWithValue() {
    return this.groupMembers.some(member => member.hasValue() || member.hasMemberWithValue())
  },
  isGroup() {
    return this.groupMembers.length > 0
  },
  isLeaf() {
    return !this.isGroup()
  },
  isGroupWithOnlyVoidedMembers() {
    return this.isGroup() && this.groupMembers.every(({ voided }) => voided)
  },
  isLeafNodeWithOutValue() {
    return this.isLeaf() && !this.hasValue()
  },
  canBeVoided() {
    return this.isExisting() && (this.isLeafNodeWithOutValue() || this.isGroupWithOnlyVoidedMembers())
  },
}

/** A text that was overwritten with blanks goes without them: also what is voided may not have them. */
const copyOf = (record: ObservationRecord, groupMembers: readonly FilteredObservation[]): FilteredObservation =>
  Object.assign(Object.create(predicates), record, {
    value: holdsValue(record.value) ? record.value : undefined,
    groupMembers,
  })

const isWorthSaving = (each: FilteredObservation) =>
  each.isExisting() || (!each.voided && (each.hasValue() || each.hasMemberWithValue()))

function withoutEmpty(sources: readonly (ObservationSource | null | undefined)[]): FilteredObservation[] {
  return sources
    .flatMap(source => (source ? [recordOf(source)] : []))
    .map(record => copyOf(record, withoutEmpty(record.groupMembers ?? [])))
    .filter(isWorthSaving)
}

function voidAll(copy: FilteredObservation): void {
  Object.assign(copy, { voided: true })
  copy.groupMembers.forEach(voidAll)
}

function voidCleared(copy: FilteredObservation): FilteredObservation {
  copy.groupMembers.forEach(voidCleared)
  const voided = copy.voided || copy.canBeVoided()
  if (voided) copy.groupMembers.forEach(voidAll)
  return Object.assign(copy, { voided })
}

/** Makes what a screen has collected ready for a save. */
export class ObservationFilter {
  /** Copies, without what is new and empty; what was saved and has lost its value is voided. */
  filter(observations: readonly (ObservationSource | null | undefined)[]): FilteredObservation[] {
    return withoutEmpty(observations).map(voidCleared)
  }
}
