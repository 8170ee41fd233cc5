/*
 * Reduces encounters to short strings, so that tests can compare what the server holds without
 * uuids and other detail. newEncounters picks the encounters that are new for a patient, and told
 * turns one of them into lists, without what is voided or stopped. Only the values are sorted; the
 * other lists keep the encounter's order.
 */
import type { EncounterTransaction, ObservationRecord } from '../../app/common/records/encounter'
import type { SandboxServer } from '../../sandbox/server'

/**
 * A group gives its members and not itself, at any depth, and a voided group takes its members
 * along. A coded value is told by its name, any other as it is: "Pulse: 86".
 */
const valuesOf = (observations: readonly ObservationRecord[] = []): string[] =>
  observations
    .filter(({ voided }) => !voided)
    .flatMap(({ concept, groupMembers, value }) =>
      groupMembers?.length ? valuesOf(groupMembers) : `${concept.name}: ${(value as { name?: string })?.name ?? value}`,
    )

/** What stands in an encounter, in a few words for each thing. */
export const told = ({ disposition, observations, orders = [], zanvikDiagnoses = [] }: EncounterTransaction) => ({
  values: valuesOf(observations).sort(),
  diagnoses: zanvikDiagnoses
    .filter(({ voided }) => !voided)
    .map(({ certainty, codedAnswer, diagnosisStatusConcept: status, freeTextAnswer }) =>
      [freeTextAnswer || codedAnswer?.name, certainty, status?.name].filter(Boolean).join(', '),
    ),
  orders: orders
    .filter(({ action, dateStopped }) => action !== 'DISCONTINUE' && !dateStopped)
    .map(({ concept, urgency }) => (urgency === 'STAT' ? `${concept.name}, urgent` : concept.name)),
  disposition:
    disposition?.code && !disposition.voided ? [disposition.code, ...valuesOf(disposition.additionalObs)] : [],
})

/** Answers a function that lists the encounters which the server has got for the patient since. */
export function newEncounters({ hospital }: SandboxServer, patientUuid: string): () => EncounterTransaction[] {
  // Fixed at the call, so call it after seeding and before the first save; the answered function
  // reads the hospital anew each time.
  const known = new Set(hospital.encounters.of(patientUuid).map(({ encounterUuid }) => encounterUuid))
  return () => hospital.encounters.of(patientUuid).filter(({ encounterUuid }) => !known.has(encounterUuid))
}
