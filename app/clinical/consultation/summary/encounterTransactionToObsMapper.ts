import { MultiSelectObservation } from '../../../common/domain/obs/multiSelectObservation'
import { Observation } from '../../../common/domain/obs/observation'
import type { ConceptDisplays } from '../../../common/domain/obs/observationMapper'
import type { NamedRecord } from '../../../common/records/common'
import type { EncounterTransaction, ObservationRecord } from '../../../common/records/encounter'

type Observations = readonly ObservationRecord[]
type Encounter = Pick<EncounterTransaction, 'encounterTypeUuid' | 'observations' | 'providers'>

/** The answers to one multi-select question become one entry, in the place of the first. */
function folded(level: Observations, config: ConceptDisplays): ObservationRecord[] {
  return level.flatMap(observation => {
    const settings = config[observation.concept.name ?? '']
    if (!settings?.multiSelect) return observation
    const [first, ...others] = level.filter(({ concept }) => concept.name === observation.concept.name)
    if (observation !== first) return []
    const answer = (record: ObservationRecord) => new Observation(record, settings)
    return new MultiSelectObservation([answer(first), ...others.map(answer)], settings)
  })
}

/** A group that has lost all its members goes with them. */
function standing(level: Observations, provider: NamedRecord | undefined, config: ConceptDisplays): Observations {
  const kept = level.flatMap(observation => {
    const groupMembers = standing(observation.groupMembers ?? [], provider, config)
    const isGone = observation.voided || (observation.groupMembers?.length && !groupMembers.length)
    return isGone ? [] : { ...observation, provider, groupMembers }
  })
  return folded(kept, config)
}

export class EncounterTransactionToObsMapper {
  /** The observations of all encounters that are not voided, each with its encounter's provider. */
  map(
    encounterTransactions: readonly Encounter[],
    invalidEncounterTypes: readonly unknown[] = [],
    conceptSetUIConfig: ConceptDisplays = {},
  ): ObservationRecord[] {
    return encounterTransactions
      .filter(({ encounterTypeUuid }) => !invalidEncounterTypes.includes(encounterTypeUuid))
      .flatMap(({ observations = [], providers }) => standing(observations, providers?.[0], conceptSetUIConfig))
  }
}
