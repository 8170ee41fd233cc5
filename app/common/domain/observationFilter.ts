import type { ObservationRecord } from '../records/encounter'

/** An observation as it was saved, or one that is being edited and can say what it would save. */
export type ObservationSource = ObservationRecord | { toRecord(): ObservationRecord }

/** A copy that the filter has made. */
export interface FilteredObservation extends ObservationRecord {
  readonly groupMembers: readonly FilteredObservation[]
}

export const recordOf = (source: ObservationSource): ObservationRecord =>
  typeof source.toRecord === 'function' ? source.toRecord() : (source as ObservationRecord)

const isExisting = ({ uuid }: FilteredObservation) => Boolean(uuid)
const hasValue = ({ value }: FilteredObservation) => value !== undefined && value !== null && value !== ''
const hasMemberWithValue = ({ groupMembers }: FilteredObservation): boolean =>
  groupMembers.some(member => hasValue(member) || hasMemberWithValue(member))

const isGroup = ({ groupMembers }: FilteredObservation) => groupMembers.length > 0
const canBeVoided = (each: FilteredObservation) =>
  isExisting(each) && (isGroup(each) ? each.groupMembers.every(({ voided }) => voided) : !hasValue(each))

const isWorthSaving = (each: FilteredObservation) =>
  isExisting(each) || (!each.voided && (hasValue(each) || hasMemberWithValue(each)))

function withoutEmpty(sources: readonly (ObservationSource | null | undefined)[]): FilteredObservation[] {
  return sources
    .flatMap(source => (source ? [recordOf(source)] : []))
    .map(record => ({ ...record, groupMembers: withoutEmpty(record.groupMembers ?? []) }))
    .filter(isWorthSaving)
}

const voidAll = (observations: readonly FilteredObservation[]): FilteredObservation[] =>
  observations.map(each => ({ ...each, voided: true, groupMembers: voidAll(each.groupMembers) }))

function voidCleared(observation: FilteredObservation): FilteredObservation {
  const groupMembers = observation.groupMembers.map(voidCleared)
  const voided = observation.voided || canBeVoided({ ...observation, groupMembers })
  return { ...observation, voided, groupMembers: voided ? voidAll(groupMembers) : groupMembers }
}

/** Makes what a screen has collected ready for a save. */
export class ObservationFilter {
  /** Copies, without what is new and empty; what was saved and has lost its value is voided. 0 and false are values. */
  filter(observations: readonly (ObservationSource | null | undefined)[]): FilteredObservation[] {
    return withoutEmpty(observations).map(voidCleared)
  }
}
