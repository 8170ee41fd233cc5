import type { Consultation } from '../../../common/domain/consultation/consultation'
import { consultationMapperOf } from '../../../common/domain/consultation/consultationMapper'
import {
  EncounterTransactionMapper,
  notesOf,
  orderAttributesOf,
} from '../../../common/domain/consultation/encounterTransactionMapper'
import { ObservationNames } from '../../../common/domain/merge/observationNames'
import { withoutUntouched } from '../../../common/domain/merge/untouched'
import { ObservationFilter } from '../../../common/domain/observationFilter'
import { HttpFailure } from '../../../common/page/http/http'
import type { EncounterDraft, EncounterTransaction } from '../../../common/records/encounter'
import type { ClinicalParameters } from '../../clinicalParameters'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardValidation } from '../header/boardValidation'
import type { ConsultationHolder } from '../holder'
import { ClinicalError } from './error'
import { findingsOf } from './findings'
import { ServerSave } from './serverSave'
import { storeTemplateOrder } from './templatePreference'

/** What the failed saves of a consultation leave for the next, so that nothing is recorded twice. */
interface Tries {
  readonly names: ObservationNames
  readonly atServer: ServerSave | undefined
}

const tries = new WeakMap<Consultation, Tries>()

/** The way from the boards to a stored encounter. */
export class ConsultationSave {
  isUnderWay = false
  private readonly defaultVisitType: string | undefined
  private readonly retrospectiveVisitType: string | undefined

  constructor(
    private readonly services: ClinicalServices,
    private readonly holder: ConsultationHolder,
    private readonly validation: BoardValidation,
    private readonly patient: { readonly uuid: string },
  ) {
    this.defaultVisitType = services.clinicalAppConfigService.getDefaultVisitType()
    this.retrospectiveVisitType = services.clinicalAppConfigService.getVisitTypeForRetrospectiveEntries()
  }

  /** True when the holder has the saved consultation. Otherwise the person has been told why, and keeps every edit. */
  async store(): Promise<boolean> {
    if (this.isUnderWay || !this.validation.passes({ toSave: true })) return false
    const { constants, messagingService, spinner } = this.services
    this.isUnderWay = true
    messagingService.clearAll()
    try {
      await spinner.forAjaxPromise(this.storeAndReplace())
      return true
    } catch (failure) {
      const reason = ClinicalError.translate(failure, constants)
      messagingService.showMessage('error', reason || 'CLINICAL_SAVE_FAILURE_MESSAGE_KEY')
      if (!reason && !(failure instanceof HttpFailure)) reportError(failure)
      return false
    } finally {
      this.isUnderWay = false
    }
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
    const { names, atServer } = this.triesOf(consultation)
    draft.observations = names.give(draft.observations ?? [])
    if (atServer) return atServer.create(draft)
    // The server works out values, such as the body mass index, from all that a save carries. A device posts it all
    // later.
    const touched = withoutUntouched(draft, consultation.encounter as EncounterTransaction)
    try {
      return (await encounterService.create(touched)).data
    } finally {
      // A device names a new encounter before it writes. Another try must go into the same one.
      consultation.encounterUuid = touched.encounterUuid
    }
  }

  private triesOf(consultation: Consultation): Tries {
    const { offlineService, uuids } = this.services
    const known = tries.get(consultation) ?? {
      names: new ObservationNames(() => uuids.generateUuid()),
      atServer: offlineService.isOfflineApp() ? undefined : new ServerSave(this.services, consultation),
    }
    tries.set(consultation, known)
    return known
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
