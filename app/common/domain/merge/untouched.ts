import type { EncounterDraft, EncounterTransaction, ObservationRecord, TestOrderRecord } from '../../records/encounter'
import { recordNames } from '../../util/constants/constants'
import { sameRecord } from '../../util/sameRecord'
import { repeatsStandingTest } from '../encounterLists'
import { everyObservation, type Observations, plainValue } from './observationContent'

const DETAILS = ['voided', 'comment', 'interpretation', 'formFieldPath', 'orderUuid']

const entryOf = (observation: ObservationRecord) => [
  observation.concept.uuid,
  observation.groupMembers?.length ? null : plainValue(observation.value),
  ...DETAILS.map(field => observation[field] || null),
]

function touched(observations: Observations, loaded: ReadonlyMap<unknown, ObservationRecord>): ObservationRecord[] {
  return observations.flatMap(observation => {
    const before = observation.uuid && loaded.get(observation.uuid)
    if (!before || observation.voided) return [observation]
    const groupMembers = touched(observation.groupMembers ?? [], loaded)
    if (groupMembers.length === 0 && sameRecord(entryOf(observation), entryOf(before))) return []
    // A value and its marks, such as "abnormal", hold only together.
    const isOneField = before.concept.conceptClass === recordNames.conceptDetailsClassName
    return [isOneField ? observation : { ...observation, groupMembers }]
  })
}

/**
 * A save without what its screen has only carried along since it loaded the encounter. Laid over the stored one, that
 * would take back what another window has corrected or withdrawn meanwhile.
 */
export function withoutUntouched(saved: EncounterDraft, loaded: Partial<EncounterTransaction>): EncounterDraft {
  const observations = new Map(everyObservation(loaded.observations).map(each => [each.uuid, each]))
  const isTouched = (order: TestOrderRecord) => !repeatsStandingTest(loaded.orders ?? [], order)
  return {
    ...saved,
    observations: touched(saved.observations ?? [], observations),
    orders: saved.orders?.filter(isTouched),
    disposition: sameRecord(saved.disposition, loaded.disposition) ? undefined : saved.disposition,
  }
}
