import type { NamedRecord } from '../records/common'
import type { EncounterDraft, ObservationRecord } from '../records/encounter'
import { DateUtil } from '../util/dates/dateUtil'

/** What the observations of an encounter take over from it. */
interface Origin {
  readonly encounterDateTime: unknown
  readonly observationDateTime: unknown
  readonly providers: readonly NamedRecord[]
  readonly creatorName?: unknown
}

type Concept = ObservationRecord['concept']

function storedConcept({ uuid, name, dataType, datatype, conceptClass, hiNormal, lowNormal, units }: Concept): Concept {
  return { uuid, name, dataType: dataType || datatype, conceptClass, hiNormal, lowNormal, units }
}

const sentConcept = ({ uuid, name, dataType }: Concept): Concept => ({ uuid, name, dataType })

/** What stands beside a value. The server keeps what is left out, so what was cleared has to be named. */
const marksOf = (observation: ObservationRecord) =>
  Object.fromEntries(
    ['comment', 'interpretation'].filter(mark => mark in observation).map(mark => [mark, observation[mark] ?? null]),
  )

function completed(observation: ObservationRecord, origin: Origin, newUuid: () => string): ObservationRecord {
  const { isObservation: _, isObservationNode: __, concept, groupMembers, uuid, ...values } = observation
  const members = (groupMembers ?? []).map(member => completed(member, origin, newUuid))
  return {
    ...values,
    ...marksOf(observation),
    ...origin,
    uuid: uuid || newUuid(),
    concept: storedConcept(concept),
    groupMembers: members,
  }
}

/**
 * Completes the observations of an encounter for the store. Those of a back-dated encounter were made then, not now.
 * One that `isActive` is not back-dated, although it may have begun before midnight.
 */
export function completeObservations(
  encounter: EncounterDraft,
  now: Date,
  newUuid: () => string,
  isActive: boolean,
): ObservationRecord[] {
  const { encounterUuid, encounterDateTime, providers, creatorName } = encounter
  const isBackDated = !isActive && Boolean(encounterDateTime) && !DateUtil.isSameDate(encounterDateTime, now)
  const observationDateTime = encounter.observationDateTime || (isBackDated ? encounterDateTime : now)
  const origin = { encounterDateTime, observationDateTime, providers: providers ?? [], creatorName }
  return (encounter.observations ?? []).map(observation => ({
    ...completed(observation, origin, newUuid),
    encounterUuid,
  }))
}

/** Reduces the concepts of observations to what the server reads. */
export const reduceConcepts = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  observations.map(observation => ({
    ...observation,
    ...marksOf(observation),
    concept: sentConcept(observation.concept),
    groupMembers: reduceConcepts(observation.groupMembers ?? []),
  }))
