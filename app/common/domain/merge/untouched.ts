import type { EncounterDraft, EncounterTransaction, ObservationRecord, TestOrderRecord } from '../../records/encounter'
import { sameRecord } from '../../util/sameRecord'
import { everyObservation, isOneField, type Observations, plainValue } from './observations/observationContent'
import { repeatsStandingTest } from './testOrders'

const DETAILS = ['voided', 'comment', 'interpretation', 'formFieldPath', 'orderUuid']

const entryOf = (observation: ObservationRecord) => [
  observation.concept.uuid,
  observation.groupMembers?.length ? '' : plainValue(observation.value),
  ...DETAILS.map(field => observation[field] || null),
]

function touched(observations: Observations, loaded: ReadonlyMap<unknown, ObservationRecord>): ObservationRecord[] {
  return observations.flatMap(observation => {
    const before = observation.uuid ? loaded.get(observation.uuid) : undefined
    // What it took back before it says no more: another window may have entered a value in that place since.
    if (observation.voided) return before?.voided ? [] : [observation]
    if (!before) return [observation]
    const groupMembers = touched(observation.groupMembers ?? [], loaded)
    if (groupMembers.length === 0 && sameRecord(entryOf(observation), entryOf(before))) return []
    return [isOneField(before) ? observation : { ...observation, groupMembers }]
  })
}

/** What `observations` say otherwise than `loaded` does. */
export const touchedSince = (loaded: Observations | null | undefined, observations: Observations) =>
  touched(observations, new Map(everyObservation(loaded ?? []).map(each => [each.uuid, each])))

/**
 * A save without what its screen has only carried along since it loaded the encounter. Laid over the stored one, that
 * would take back what another window has corrected or withdrawn meanwhile.
 */
export function withoutUntouched(saved: EncounterDraft, loaded: Partial<EncounterTransaction>): EncounterDraft {
  const isTouched = (order: TestOrderRecord) => !repeatsStandingTest(loaded.orders ?? [], order)
  return {
    ...saved,
    observations: touchedSince(loaded.observations, saved.observations ?? []),
    orders: saved.orders?.filter(isTouched),
    disposition: sameRecord(saved.disposition, loaded.disposition) ? undefined : saved.disposition,
  }
}
