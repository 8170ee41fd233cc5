import { computed, type IComputedValue } from 'mobx'
import { FormsOfFindings } from '../../../common/displayControls/observation/formsOfFindings'
import type { Consultation } from '../../../common/domain/consultation/consultation'
import type { Diagnosis } from '../../../common/domain/diagnosis'
import { DiagnosisMapper } from '../../../common/domain/diagnosisMapper'
import { holdsValue } from '../../../common/domain/merge/observations/observationContent'
import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { linesToSave } from '../../../common/domain/orders/drugs/prescriptions'
import { Load } from '../../../common/page/load/load'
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
  readonly newTreatments: readonly DrugOrderViewModel[]
  private readonly observations: readonly ObservationRecord[]
  private readonly forms: FormsOfFindings
  private readonly groups: IComputedValue<readonly ObservationGroup[]>
  /** The encounter's drugs in the words of the medication tabs: an encounter is read without their settings. */
  private readonly worded: Load<readonly DrugOrderViewModel[]>
  /** The entries say "not sent" as they were read: a synchronisation may have sent them since. */
  private readonly waiting: Load<boolean>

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
    this.observations = presentObservations(consultation)
    this.forms = new FormsOfFindings(services)
    const grouping = new ObsGroupingHelper(conceptSetUiConfigService, (key, values) =>
      services.$zanvikTranslate.translate(key, values),
    )
    this.groups = computed(() => grouping.groupObservations(this.forms.arranged(this.forms.named(this.observations))))
    this.newTreatments = linesToSave(consultation)
    this.worded = new Load(async () => {
      const config = await services.treatmentConfig()
      return consultation.treatmentDrugs.map(({ savedOrder = {} }) => DrugOrderViewModel.forDisplay(savedOrder, config))
    })
    this.waiting = new Load(() => services.encounterService.hasUnsent(String(consultation.patientUuid)))
  }

  start(): void {
    void this.forms.read(this.observations)
    if (this.consultation.treatmentDrugs.length) void this.worded.run()
    void this.waiting.run()
  }

  get savedTreatments(): readonly DrugOrderViewModel[] {
    return this.worded.value ?? this.consultation.treatmentDrugs
  }

  get groupedObservations(): readonly ObservationGroup[] {
    return this.groups.get()
  }

  isNotSent(entry: Diagnosis | DrugOrderViewModel): boolean {
    const wasUnsent =
      entry instanceof DrugOrderViewModel
        ? entry.isNotSent
        : this.currentDiagnoses.includes(entry) && !entry.diagnosisDateTime
    return Boolean(wasUnsent) && this.waiting.value !== false
  }

  onNoteChanged(text: string, note = this.consultation.consultationNote): void {
    note.write(text)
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
      this.savedTreatments,
      this.newTreatments,
      consultation.discontinuedDrugs,
    ]
    return (
      lists.every(({ length }) => !length) &&
      !consultation.consultationNotes.some(({ value }) => holdsValue(value)) &&
      !consultation.disposition
    )
  }
}
