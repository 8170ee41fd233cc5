import type { Consultation } from '../../../common/domain/consultation/consultation'
import { consultationMapperOf } from '../../../common/domain/consultation/consultationMapper'
import {
  EncounterTransactionMapper,
  notesOf,
  orderAttributesOf,
} from '../../../common/domain/consultation/encounterTransactionMapper'
import { dayOfStop } from '../../../common/domain/merge/repeats/repeatedSave'
import { ObservationFilter } from '../../../common/domain/observationFilter'
import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { failureStatus, HttpFailure, isWithoutAnswer, SERVER_ERROR } from '../../../common/page/http/http'
import type { EncounterDraft, EncounterTransaction } from '../../../common/records/encounter'
import { EncounterRecord } from '../../../common/strategies/recording/encounterRecord'
import { runningEncounter } from '../../../common/strategies/recording/runningEncounter'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardValidation } from '../header/boardValidation'
import type { ConsultationHolder } from '../holder'
import { ClinicalError } from './error'
import { findingsOf } from './findings'
import { storeTemplateOrder } from './templatePreference'

/** A save that has failed is tried again as the same one, so that nothing is recorded twice. */
const records = new WeakMap<Consultation, EncounterRecord>()

/** The way from the boards to a stored encounter. */
export class ConsultationSave {
  isUnderWay = false
  private readonly defaultVisitType: string | undefined
  private readonly retrospectiveVisitType: string | undefined

  constructor(
    private readonly services: ClinicalServices,
    private readonly holder: ConsultationHolder,
    private readonly validation: BoardValidation,
    private readonly patient: { readonly uuid: string; readonly birthdate?: Date },
  ) {
    this.defaultVisitType = services.clinicalAppConfigService.getDefaultVisitType()
    this.retrospectiveVisitType = services.clinicalAppConfigService.getVisitTypeForRetrospectiveEntries()
  }

  /** True when the holder has the saved consultation. Otherwise the person has been told why, and keeps every edit. */
  async store(): Promise<boolean> {
    if (this.isUnderWay || !this.validation.passes({ toSave: true })) return false
    const { constants, messagingService, spinner } = this.services
    messagingService.clearAll()
    if (this.isBeforeBirth()) {
      messagingService.refuse('CLINICAL_SAVE_BEFORE_BIRTH_KEY')
      return false
    }
    this.isUnderWay = true
    try {
      await spinner.forAjaxPromise(this.storeAndReplace())
      return true
    } catch (failure) {
      if (isWithoutAnswer(failure)) this.holder.current.isSaveInDoubt = true
      const reason = ClinicalError.translate(failure, constants)
      messagingService.showMessage('error', reason || 'CLINICAL_SAVE_FAILURE_MESSAGE_KEY')
      if (!reason && !(failure instanceof HttpFailure)) reportError(failure)
      return false
    } finally {
      this.isUnderWay = false
    }
  }

  /** The server begins no visit before the day on which the patient was born. */
  private isBeforeBirth(): boolean {
    const { encounterDateTime, encounterUuid } = this.holder.current
    const [day, birth] = [DateUtil.parse(encounterDateTime), this.patient.birthdate]
    return Boolean(!encounterUuid && day && birth && day < DateUtil.getDate(birth))
  }

  private async storeAndReplace(): Promise<void> {
    const { configurations, diagnosisService, messagingService } = this.services
    const saved = consultationMapperOf(configurations).map(await this.create(this.holder.current))
    messagingService.showMessage('info', 'CLINICAL_SAVE_SUCCESS_MESSAGE_KEY')
    // It is stored, whatever comes now: with the old consultation the next save would record everything again.
    await diagnosisService.populateDiagnosisInformation(this.patient.uuid, saved).catch(() => {
      saved.lacksSavedDiagnoses = true
    })
    this.holder.replace(saved)
  }

  private async create(consultation: Consultation): Promise<EncounterTransaction> {
    const { encounterService, navigation, sessionService } = this.services
    const parameters: Partial<ClinicalParameters> = navigation.parameters
    const locationUuid = sessionService.getLoginLocationUuid()
    const draft = this.preSave(consultation, parameters, locationUuid)
    draft.encounterTypeUuid = (await encounterService.getEncounterType(parameters.programUuid, locationUuid))?.uuid
    const record = this.recordOf(consultation, parameters)
    const saved = await record.save(draft).catch(failure => this.saveAfterRefusal(failure, record, draft))
    this.tellWhatStays(record)
    return saved
  }

  /**
   * A browser whose connection breaks sends the post again by itself, and the server refuses the drugs that it has just
   * stored. Whoever then removed them, as the refusal asks for, would stop them. A second try finds out what has arrived.
   */
  private saveAfterRefusal(failure: unknown, record: EncounterRecord, draft: EncounterDraft) {
    if (failureStatus(failure) !== SERVER_ERROR) throw failure
    this.services.messagingService.hideMessages('error')
    return record.save(draft)
  }

  private recordOf(consultation: Consultation, parameters: Partial<ClinicalParameters>): EncounterRecord {
    const { services, patient } = this
    const record =
      records.get(consultation) ??
      new EncounterRecord(services, {
        loaded: consultation.encounter,
        running: () => runningEncounter(services, { ...parameters, patientUuid: patient.uuid }),
      })
    records.set(consultation, record)
    return record
  }

  private tellWhatStays({ leftByEarlierTries: left }: EncounterRecord): void {
    const { $zanvikTranslate, messagingService } = this.services
    if (left?.leavesDrugChanged) messagingService.showMessage('error', 'CLINICAL_SAVE_DRUG_CHANGED_KEY')
    for (const stop of left?.stopsLeftOtherwise ?? []) {
      const values = { drug: DrugOrderViewModel.forDisplay(stop).getDrugOrderName(), day: dayOfStop(stop) }
      messagingService.showMessage('error', $zanvikTranslate.translate('CLINICAL_SAVE_STOP_STANDS_KEY', values))
    }
  }

  private preSave(
    consultation: Consultation,
    { encounterUuid, enrollment }: Partial<ClinicalParameters>,
    locationUuid: string | null | undefined,
  ): EncounterDraft {
    const { offlineService, retrospectiveEntryService } = this.services
    consultation.preSaveHandler.fire()
    storeTemplateOrder(offlineService, this.patient.uuid, consultation.selectedObsTemplates)
    const draft = new EncounterTransactionMapper().map(
      consultation,
      this.patient,
      locationUuid,
      retrospectiveEntryService.getRetrospectiveEntry(),
      this.retrospectiveVisitType,
      this.defaultVisitType,
      Boolean(encounterUuid),
      enrollment,
    )
    const notes = new ObservationFilter().filter(notesOf(consultation))
    return { ...draft, observations: [...findingsOf(consultation), ...notes, ...orderAttributesOf(consultation)] }
  }
}
