import type { Consultation } from '../../../common/domain/consultation/consultation'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { DiagnosisMapper } from '../../../common/domain/diagnosisMapper'
import type { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { linesToSave } from '../../../common/domain/orders/drugs/prescriptions'
import type { ObservationRecord } from '../../../common/records/encounter'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { findingsOf } from '../save/findings'
import { EncounterTransactionToObsMapper } from './encounterTransactionToObsMapper'
import { type ObservationGroup, ObsGroupingHelper } from './obsGroupingHelper'

/** What the templates hold now, and what is saved outside any of them. */
function presentObservations(consultation: Consultation): ObservationRecord[] {
  const { providers, savedObservations, selectedObsTemplates } = consultation
  const entered = findingsOf(
    consultation,
    selectedObsTemplates.flatMap(({ observations }) => [...observations]),
  )
  const named = new Set(entered.map(({ uuid }) => uuid))
  const observations = [...entered, ...savedObservations.filter(({ uuid }) => !named.has(uuid))]
  return new EncounterTransactionToObsMapper().map([{ observations, providers }])
}

/** The board that shows all that a save would record, with the consultation's note. Only the note changes here. */
export class ConsultationSummaryController {
  readonly consultation: Consultation
  readonly currentDiagnoses: readonly Diagnosis[]
  readonly editedDiagnosesFromPastEncounters: readonly Diagnosis[]
  readonly groupedObservations: readonly ObservationGroup[]
  readonly newTreatments: readonly DrugOrderViewModel[]

  constructor(services: ClinicalServices, { consultation }: BoardInputs) {
    const { clinicalAppConfigService, conceptSetUiConfigService } = services
    this.consultation = consultation
    // Where the saved diagnoses are not known, the encounter still tells its own.
    this.currentDiagnoses = (
      consultation.lacksSavedDiagnoses
        ? new DiagnosisMapper(clinicalAppConfigService.getDiagnosisStatus()).mapDiagnoses(
            consultation.encounter.zanvikDiagnoses?.map(record => ({ ...record })) ?? [],
          )
        : consultation.savedDiagnosesFromCurrentEncounter
    ).filter(({ voided }) => !voided)
    this.editedDiagnosesFromPastEncounters = consultation.pastDiagnoses.filter(
      ({ encounterUuid, isDirty }) => isDirty && encounterUuid !== consultation.encounterUuid,
    )
    this.groupedObservations = new ObsGroupingHelper(conceptSetUiConfigService).groupObservations(
      presentObservations(consultation),
    )
    this.newTreatments = linesToSave(consultation)
  }

  isNotSent(diagnosis: Diagnosis): boolean {
    return this.currentDiagnoses.includes(diagnosis) && !diagnosis.diagnosisDateTime
  }

  onNoteChanged(text: string): void {
    this.consultation.consultationNote.write(text)
    this.consultation.markEdited()
  }

  isConsultationTabEmpty(): boolean {
    const { consultation } = this
    const lists = [
      consultation.newlyAddedDiagnoses,
      this.currentDiagnoses,
      this.editedDiagnosesFromPastEncounters,
      this.groupedObservations,
      consultation.newlyAddedSpecimens,
      consultation.orders,
      consultation.treatmentDrugs,
      this.newTreatments,
      consultation.discontinuedDrugs,
    ]
    return lists.every(({ length }) => !length) && !consultation.consultationNote.value && !consultation.disposition
  }
}
