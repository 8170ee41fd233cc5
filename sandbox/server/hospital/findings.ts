/*
 * Works out what an encounter holds after a save by laying the sent observations, diagnoses and
 * disposition over the stored ones. Entries are matched by identifier; sent fields win over stored
 * ones, and the circumstances of the save win over most of both. The stored lists are copied and
 * not changed, so the caller has to keep the result. Voided entries stay in it, marked, until
 * withoutVoided filters them out.
 */
import { randomUUID } from 'node:crypto'
import type { DiagnosisRecord, EncounterTransaction, ObservationRecord } from '../../../app/common/records/encounter'
import { type Circumstances, conceptInEncounter, valueInEncounter } from './observationRecord'

/**
 * The observations of an encounter after a save: named ones change, unnamed ones stay, new ones get an identifier if
 * they bring none.
 */
export function layObservations(
  stored: readonly ObservationRecord[],
  sent: readonly ObservationRecord[],
  about: Circumstances,
): ObservationRecord[] {
  const kept = [...stored]
  for (const entry of sent) {
    // Minus one marks an entry as new, whether it has no identifier or one that is not stored.
    const at = entry.uuid ? kept.findIndex(({ uuid }) => uuid === entry.uuid) : -1
    if (at < 0 && entry.voided) continue
    const known = kept[at]
    // Replaces a known entry in its place, so the order holds, and appends a new one at the end.
    kept.splice(at < 0 ? kept.length : at, at < 0 ? 0 : 1, {
      ...known,
      ...entry,
      uuid: entry.uuid ?? randomUUID(),
      concept: conceptInEncounter(entry.concept.uuid) ?? entry.concept,
      value: valueInEncounter(entry.value) ?? null,
      voided: Boolean(entry.voided),
      groupMembers: layObservations(known?.groupMembers ?? [], entry.groupMembers ?? [], about),
      observationDateTime: entry.observationDateTime ?? known?.observationDateTime ?? about.encounterDateTime,
      ...about,
    })
  }
  return kept
}

/**
 * The members of a voided group go with it, even those not voided themselves.
 */
export const withoutVoided = (observations: readonly ObservationRecord[]): ObservationRecord[] =>
  observations
    .filter(({ voided }) => !voided)
    .map(entry => ({ ...entry, groupMembers: withoutVoided(entry.groupMembers ?? []) }))

/**
 * The diagnoses of an encounter after a save. One without an observation of its own is new, however often it was sent
 * before.
 */
export function layDiagnoses(
  stored: readonly DiagnosisRecord[],
  sent: readonly DiagnosisRecord[],
  about: Circumstances,
): DiagnosisRecord[] {
  const kept = new Map(stored.map(entry => [entry.existingObs, entry]))
  for (const entry of sent) {
    const existingObs = entry.existingObs ?? randomUUID()
    const known = kept.get(existingObs)
    // Nothing is stored that this could void, so it leaves no trace.
    if (entry.voided && !known) continue
    const coded = entry.codedAnswer?.uuid ? (conceptInEncounter(entry.codedAnswer.uuid) ?? entry.codedAnswer) : null
    // The time of the first save is kept through later ones.
    const diagnosisDateTime = known?.diagnosisDateTime ?? about.encounterDateTime
    kept.set(existingObs, {
      ...known,
      ...entry,
      ...about,
      existingObs,
      codedAnswer: coded,
      diagnosisDateTime,
      revised: false,
      voided: Boolean(entry.voided),
    })
  }
  return [...kept.values()]
}

type Disposition = EncounterTransaction['disposition']

/** Where the patient goes next, as the latest save has it. */
export function layDisposition(stored: Disposition, sent: Disposition, about: Circumstances): Disposition {
  // A save that doesn't mention the disposition leaves the stored one as it was.
  if (!sent) return stored ?? null
  // Reusing the stored identifier keeps later saves on the same observation.
  const { existingObs = stored?.existingObs ?? randomUUID(), additionalObs = [] } = sent
  const notes = layObservations(
    (stored?.additionalObs ?? []) as ObservationRecord[],
    additionalObs as ObservationRecord[],
    about,
  )
  return {
    ...stored,
    ...sent,
    ...about,
    existingObs,
    dispositionDateTime: about.encounterDateTime,
    additionalObs: notes,
    voided: Boolean(sent.voided),
  }
}
