/** A diagnosis of an earlier encounter is changed by a new one that names it as `previousObs`. */
import type { DiagnosisRecord, EncounterTransaction } from '../../../../app/common/records/encounter'
import type { Encounters } from './encounters'

const isRevision = ({ existingObs, previousObs }: DiagnosisRecord) => Boolean(previousObs) && !existingObs

/** The diagnoses of a save, each revision with the diagnosis as it was first made. */
export function withFirstDiagnoses(sent: EncounterTransaction, encounters: Encounters) {
  return sent.zanvikDiagnoses?.map(entry => {
    if (!isRevision(entry)) return entry
    const all = encounters.of(sent.patientUuid).flatMap(({ zanvikDiagnoses = [] }) => zanvikDiagnoses)
    const earlier = all.find(({ existingObs }) => existingObs === entry.previousObs)
    return { ...entry, firstDiagnosis: earlier && (earlier.firstDiagnosis ?? { ...earlier, revised: true }) }
  })
}

interface Amending {
  amend(
    holds: (encounter: EncounterTransaction) => boolean,
    change: (encounter: EncounterTransaction) => EncounterTransaction,
  ): unknown
}

export function markRevisedDiagnoses(sent: EncounterTransaction, hospital: Amending): void {
  for (const { previousObs } of sent.zanvikDiagnoses?.filter(isRevision) ?? []) {
    const isMeant = ({ existingObs }: DiagnosisRecord) => existingObs === previousObs
    hospital.amend(
      ({ zanvikDiagnoses = [] }) => zanvikDiagnoses.some(isMeant),
      encounter => ({
        ...encounter,
        zanvikDiagnoses: encounter.zanvikDiagnoses?.map(entry =>
          isMeant(entry) ? { ...entry, revised: true } : entry,
        ),
      }),
    )
  }
}
