import type { Consultation } from '../../../common/domain/consultation/consultation'
import { withKnownNotes } from '../../../common/domain/merge/dispositionMerge'
import { RepeatedObservations } from '../../../common/domain/merge/repeatedObservations'
import { dayOfStop, type LostTry, RepeatedSave } from '../../../common/domain/merge/repeatedSave'
import { DrugOrderViewModel } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { readAtServer } from '../../../common/offline/sync/push/lostAnswer'
import { withoutRepeats } from '../../../common/offline/sync/push/repeatedPost'
import { failureStatus, NO_ANSWER } from '../../../common/page/http/http'
import type { EncounterDraft, EncounterTransaction } from '../../../common/records/encounter'
import { diagnosticLog } from '../../../common/util/diagnosticLog'
import { sameRecord } from '../../../common/util/sameRecord'
import type { ClinicalServices } from '../../clinicalServices'

function isRefusal(failure: unknown): boolean {
  const status = failureStatus(failure) ?? NO_ANSWER
  return status >= 400 && status < 500
}

/**
 * The tries of one consultation in the online client. A post that failed may have been stored all the same, so the
 * encounter is named before the first, and read before each further one.
 */
export class ServerSave {
  private readonly loaded: Partial<EncounterTransaction>
  private readonly encounterUuid: string
  private readonly lost: LostTry[] = []
  private readonly observations: RepeatedObservations

  constructor(
    private readonly services: ClinicalServices,
    { encounter }: Consultation,
  ) {
    this.loaded = encounter as Partial<EncounterTransaction>
    this.encounterUuid = encounter.encounterUuid || services.uuids.generateUuid()
    this.observations = new RepeatedObservations(this.loaded.observations)
  }

  async create(entered: EncounterDraft): Promise<EncounterTransaction> {
    const { encounterUuid, loaded, lost, services } = this
    // One that was only carried along would take the place of a colleague's.
    const isCarried = sameRecord(entered.disposition, loaded.disposition)
    const disposition = isCarried ? undefined : entered.disposition
    const draft = { ...entered, encounterUuid, disposition } as EncounterTransaction
    const atServer = this.observations.wasTried ? await readAtServer(services, encounterUuid) : undefined
    const observations = this.observations.toPost(draft.observations ?? [], atServer?.observations)
    if (!atServer) {
      const noted = draft.disposition && withKnownNotes(draft.disposition, loaded.disposition)
      return this.post(draft, { ...draft, disposition: noted })
    }
    const repeated = new RepeatedSave(draft, lost, loaded, atServer)
    const answer = await this.post(draft, { ...repeated.toPost(), observations })
    this.tellWhatStays(repeated)
    return answer
  }

  private tellWhatStays({ leavesDrugChanged, stopsLeftOtherwise }: RepeatedSave): void {
    const { $zanvikTranslate, messagingService } = this.services
    if (leavesDrugChanged) messagingService.showMessage('error', 'CLINICAL_SAVE_DRUG_CHANGED_KEY')
    for (const stop of stopsLeftOtherwise) {
      const values = { drug: DrugOrderViewModel.forDisplay(stop).getDrugOrderName(), day: dayOfStop(stop) }
      messagingService.showMessage('error', $zanvikTranslate.translate('CLINICAL_SAVE_STOP_STANDS_KEY', values))
    }
  }

  private async post(draft: EncounterTransaction, post: EncounterDraft): Promise<EncounterTransaction> {
    try {
      const { data } = await this.services.encounterService.create(post)
      return await this.withEachDiagnosisOnce(data, { ...post, zanvikDiagnoses: draft.zanvikDiagnoses })
    } catch (failure) {
      // What is refused may be the browser's own repetition. Only in a new encounter is all that stands surely ours.
      if (!isRefusal(failure) || !this.loaded.encounterUuid) this.lost.push({ draft, post })
      throw failure
    }
  }

  /** Never fails: the save is stored, and a diagnosis that stays twice is listed twice and can be deleted. */
  private async withEachDiagnosisOnce(answer: EncounterTransaction, said: EncounterDraft) {
    const known = this.loaded.zanvikDiagnoses?.map(({ existingObs }) => existingObs) ?? []
    const made = answer.zanvikDiagnoses?.filter(({ existingObs }) => !known.includes(existingObs)) ?? []
    const once = withoutRepeats({ ...answer, zanvikDiagnoses: made }, { zanvikDiagnoses: said.zanvikDiagnoses })
    const repeats = once.zanvikDiagnoses?.filter(each => !made.includes(each))
    if (!repeats?.length) return answer
    const { encounterDateTime, visitUuid } = answer
    const nothingElse = { observations: [], orders: [], drugOrders: [], disposition: undefined }
    try {
      const voiding = { ...said, ...nothingElse, encounterDateTime, visitUuid, zanvikDiagnoses: repeats }
      return (await this.services.encounterService.create(voiding)).data
    } catch (failure) {
      diagnosticLog('A diagnosis that was stored twice could not be voided', failure)
      return answer
    }
  }
}
