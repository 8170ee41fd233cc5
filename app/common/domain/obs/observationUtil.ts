import type { ObservationRecord } from '../../records/encounter'

/** Orders neighbours of one concept by their time, the oldest first; all others stay where they are. */
function sortSameConceptsWithObsDateTime<T extends ObservationRecord>(observations: readonly T[]): T[] {
  const runs: T[][] = []
  for (const observation of observations) {
    const run = runs.at(-1)
    if (run?.[0]?.conceptUuid === observation.conceptUuid && run) run.push(observation)
    else runs.push([observation])
  }
  const byTime = (a: T, b: T) => {
    const [first, second] = [a.observationDateTime as string, b.observationDateTime as string]
    return first < second ? -1 : first > second ? 1 : 0
  }
  return runs.flatMap(run => [...run].sort(byTime))
}

/** The given observations, then all that stand below each of them. */
function flattenObsToArray(observations: readonly ObservationRecord[]): ObservationRecord[] {
  return [...observations, ...observations.flatMap(({ groupMembers }) => (groupMembers?.length ? flattenObsToArray(groupMembers) : []))]
}

export const ObservationUtil = { sortSameConceptsWithObsDateTime, flattenObsToArray }
