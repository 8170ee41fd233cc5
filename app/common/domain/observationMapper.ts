import type { ObservationRecord } from '../records/encounter'
import { foldConceptDetails } from './conceptDetails'
import { type Concept, ConceptMapper, type ServerConcept } from './conceptMapper'

export interface ServerObservation {
  readonly uuid?: string
  readonly concept: ServerConcept | Concept
  readonly obsDatetime?: string
  readonly groupMembers?: readonly ServerObservation[] | null
  readonly [field: string]: unknown
}

export class ObservationMapper {
  private readonly conceptMapper = new ConceptMapper()

  map(observation: ServerObservation): ObservationRecord {
    const { uuid, concept, value, voided, voidedReason, obsDatetime, orderUuid, groupMembers } = observation
    return {
      uuid,
      concept: this.conceptMapper.map(concept),
      value,
      voided: voided as boolean | undefined,
      voidedReason,
      observationDateTime: obsDatetime,
      orderUuid,
      groupMembers: (groupMembers ?? []).map(member => this.map(member)),
    }
  }

  /**
   * Folds the groups below a stored observation that only hold one answer with its companions. Changes the given
   * observation.
   */
  preProcessObs<T extends ObservationRecord | null | undefined>(observation: T): T {
    if (observation) foldConceptDetails(observation)
    return observation
  }
}
