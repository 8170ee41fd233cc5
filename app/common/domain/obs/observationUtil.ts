import type { ObservationRecord } from '../../records/encounter'
import { compareValues } from '../../util/compareValues'

/** Orders neighbours of one concept by their time, the oldest first; all others stay where they are. */
function sortSameConceptsWithObsDateTime<T extends ObservationRecord>(observations: readonly T[]): T[] {
  const runs: T[][] = []
  for (const observation of observations) {
    const run = runs.at(-1)
    if (run && run[0]?.conceptUuid === observation.conceptUuid) run.push(observation)
    else runs.push([observation])
  }
  const byTime = (a: T, b: T) => compareValues(a.observationDateTime, b.observationDateTime)
  return runs.flatMap(run => [...run].sort(byTime))
}

/** The given observations, then all that stand below each of them. */
function flattenObsToArray(observations: readonly ObservationRecord[]): ObservationRecord[] {
  return [
    ...observations,
    ...observations.flatMap(({ groupMembers }) => (groupMembers?.length ? flattenObsToArray(groupMembers) : [])),
  ]
}

export const ObservationUtil = { sortSameConceptsWithObsDateTime, flattenObsToArray }
