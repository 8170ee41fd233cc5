import { holdsPrivilege } from '../../../common/auth/privileges'
import type { Consultation } from '../../../common/domain/consultation/consultation'
import { Diagnosis } from '../../../common/domain/diagnosis'
import { HttpFailure, isWithoutAnswer } from '../../../common/page/http/http'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import { stayUntilSaved } from '../../../common/page/routing/stayUntilSaved'
import type { Envelope } from '../../../common/records/common'
import type { ConceptRecord } from '../../../common/records/metadata'
import type { ConsultationDiagnoses } from '../../../common/strategies/domainServices'
import type { ClinicalServices } from '../../clinicalServices'
import type { BoardInputs } from '../boardState'
import { type DiagnosisSuggestion, type Match, suggestionOf } from './suggestions'

const STATUS_CONCEPT = 'Zanvik Diagnosis Status'

type Changes = Partial<Pick<Diagnosis, 'order' | 'certainty' | 'diagnosisStatus' | 'comments' | 'voided'>>

export const nameIn = ({ codedAnswer }: Diagnosis) => (codedAnswer ? (codedAnswer.name ?? '') : '')
export const codeIn = ({ codedAnswer }: Diagnosis) => (codedAnswer ? codedAnswer.uuid : undefined)
/** One that a device has not sent yet has an encounter, and no observation. */
const isSaved = (row: Diagnosis) => Boolean(observationOf(row) || row.encounterUuid)
const observationOf = ({ existingObs, previousObs }: Diagnosis) => existingObs || previousObs || ''

/** The board on which diagnoses are made, and saved ones are changed or deleted. */
export class DiagnosisController {
  readonly orderOptions = ['PRIMARY', 'SECONDARY']
  readonly certaintyOptions = ['CONFIRMED', 'PRESUMED']
  readonly statusOptions: readonly string[]
  readonly allowOnlyCodedDiagnosis: boolean
  readonly canDeleteDiagnosis: boolean
  /** A device can't search diagnoses, and knows only those of the consultation itself. */
  readonly isOnDevice: boolean
  readonly consultation: Consultation
  private readonly diagnosisMetaData: Load<ConceptRecord | undefined>
  /** The row to type in. It joins the consultation with its first letter. */
  private blank = new Diagnosis('')

  constructor(
    private readonly services: ClinicalServices,
    private readonly inputs: BoardInputs,
  ) {
    const { clinicalAppConfigService: config, constants, diagnosisService, offlineService, session } = services
    this.statusOptions = config.getDiagnosisStatus().split(',')
    this.allowOnlyCodedDiagnosis = Boolean(config.value('allowOnlyCodedDiagnosis'))
    this.canDeleteDiagnosis = holdsPrivilege(session.currentUser?.privileges ?? [], constants.deleteDiagnosisPrivilege)
    this.isOnDevice = offlineService.isOfflineApp()
    this.consultation = inputs.consultation
    this.diagnosisMetaData = new Load(async () => (await diagnosisService.getDiagnosisConceptSet()).data.results?.[0])
    model(this, { services: false, inputs: false })
  }

  start(): void {
    this.services.contextChangeHandler.add(() => this.contextChange())
    this.consultation.preSaveHandler.register('diagnosisSaveHandlerKey', () => this.removeBlankDiagnosis())
    void this.readStatuses()
  }

  leave(): void {
    this.removeBlankDiagnosis()
  }

  /** The new diagnoses, of which exactly one is empty. */
  get rows(): readonly Diagnosis[] {
    const rows = this.consultation.newlyAddedDiagnoses
    return rows.some(row => row.isEmpty()) ? rows : [...rows, this.blank]
  }

  /** Without an answer nobody could rule a diagnosis out, nor see why. */
  get lacksStatuses(): boolean {
    return !this.isOnDevice && ['failed', 'needsServer'].includes(this.diagnosisMetaData.state)
  }

  readStatuses(): Promise<void> {
    return this.diagnosisMetaData.run()
  }

  isStatusConfigured(): boolean {
    return this.diagnosisMetaData.value?.setMembers?.some(({ name }) => name.name === STATUS_CONCEPT) ?? false
  }

  getDiagnosis({ term }: { readonly term: string }): Promise<Envelope> {
    return this.services.diagnosisService.getAllFor(term)
  }

  cleanOutDiagnosisList({ data }: Envelope): DiagnosisSuggestion[] {
    const matches: Match[] = Array.isArray(data) ? data : []
    return matches.map(suggestionOf).filter(({ concept }) => !this.isCoded(concept.uuid))
  }

  /** Every match under its label, also one that a row has already. */
  processDiagnoses(matches: readonly Match[]): { value: string; concept: Match }[] {
    return matches.map(match => ({ value: suggestionOf(match).value, concept: match }))
  }

  /** Whatever code the row had belonged to the earlier text. */
  type(row: Diagnosis, text: string): void {
    const rows = this.rows.filter(other => other === row || !other.isEmpty() || this.lacksName(other))
    if (rows.includes(this.blank) || row !== this.blank) this.blank = new Diagnosis('')
    row.codedAnswer = { name: text.trimStart() }
    this.consultation.newlyAddedDiagnoses = rows
    this.consultation.markEdited()
  }

  choose(row: Diagnosis, { lookup }: Pick<DiagnosisSuggestion, 'lookup'>): void {
    if (this.isCoded(lookup.uuid)) return
    row.codedAnswer = { ...lookup }
    row.isNonCodedAnswer = false
  }

  toggleAccepted(row: Diagnosis): void {
    row.setAsNonCodedAnswer()
  }

  change(row: Diagnosis, changes: Changes): void {
    Object.assign(row, changes)
    if (isSaved(row)) row.isDirty = true
    this.consultation.markEdited()
  }

  remove(row: Diagnosis): void {
    this.consultation.newlyAddedDiagnoses = this.consultation.newlyAddedDiagnoses.filter(other => other !== row)
  }

  toggle(row: Diagnosis): void {
    row.show = !row.show
  }

  isDuplicate(row: Diagnosis): boolean {
    const spelled = (diagnosis: Diagnosis) => nameIn(diagnosis).trim().toLowerCase()
    const isSame = (other: Diagnosis) => other !== row && spelled(other) === spelled(row)
    return !row.isEmpty() && this.consultation.newlyAddedDiagnoses.some(isSame)
  }

  /** An empty row is not saved, and a comment in it would be lost. */
  lacksName(row: Diagnosis): boolean {
    return row.isEmpty() && Boolean(row.comments.trim())
  }

  /** A saved row in free text has no coded name, and needs order and certainty all the same. */
  isValid(row: Diagnosis): boolean {
    if (row.isDirty) return Boolean(row.order && row.certainty)
    return row.isValidAnswer() && row.isValidOrder() && row.isValidCertainty()
  }

  async deleteDiagnosis(row: Diagnosis): Promise<void> {
    const { diagnosisService, messagingService, router, spinner } = this.services
    if (this.isOnDevice) {
      this.change(row, { voided: true })
      return messagingService.showMessage('info', 'CLINICAL_DIAGNOSIS_REMOVED_BY_SAVE_KEY')
    }
    messagingService.hideMessages('error')
    const deletion = async () => {
      await diagnosisService.deleteDiagnosis(observationOf(row))
      messagingService.showMessage('info', 'CLINICAL_DIAGNOSIS_DELETED_KEY')
      row.voided = true
      row.isDirty = false
      await this.readSaved()
    }
    await spinner
      .forAjaxPromise(stayUntilSaved(router, deletion))
      .catch(failure => this.tellOf(failure, row.voided ? undefined : 'CLINICAL_DIAGNOSIS_NOT_DELETED_KEY'))
  }

  async readAgain(): Promise<void> {
    await this.services.spinner.forAjaxPromise(this.readSaved()).catch(failure => this.tellOf(failure))
  }

  /** Rows with changes that are not saved yet stay as they are. */
  private async readSaved(): Promise<void> {
    const { consultation, inputs, services } = this
    const answer = (await services.diagnosisService.getPastAndCurrentDiagnoses(
      inputs.patientContext.patient.uuid,
      consultation.encounterUuid,
    )) as Partial<ConsultationDiagnoses>
    const edited = this.saved.filter(({ isDirty }) => isDirty)
    const kept = (row: Diagnosis) => edited.find(old => observationOf(old) === observationOf(row)) ?? row
    consultation.pastDiagnoses = answer.pastDiagnoses?.map(kept) ?? []
    consultation.savedDiagnosesFromCurrentEncounter = answer.savedDiagnosesFromCurrentEncounter?.map(kept) ?? []
    consultation.lacksSavedDiagnoses = false
  }

  /** What the server has answered is told for the whole page. */
  private tellOf(failure: unknown, ofSilence = 'SERVER_DOES_NOT_ANSWER_KEY'): void {
    if (!(failure instanceof HttpFailure)) throw failure
    if (isWithoutAnswer(failure)) this.services.messagingService.showMessage('error', ofSilence)
  }

  private get saved(): Diagnosis[] {
    const { pastDiagnoses, savedDiagnosesFromCurrentEncounter } = this.consultation
    return [...savedDiagnosesFromCurrentEncounter, ...pastDiagnoses].filter(({ voided }) => !voided)
  }

  private isCoded(conceptUuid: string): boolean {
    return this.consultation.newlyAddedDiagnoses.some(row => codeIn(row) === conceptUuid)
  }

  private contextChange() {
    const { newlyAddedDiagnoses: rows } = this.consultation
    const unfinished = this.saved.filter(row => row.isDirty && !this.isValid(row))
    for (const row of unfinished) row.show = true
    if (rows.some(row => this.isDuplicate(row)))
      return { allow: false, errorMessage: 'CLINICAL_DUPLICATE_DIAGNOSIS_ERROR_MESSAGE' }
    const isComplete = this.rows.every(row => this.isValid(row) && !this.lacksName(row))
    return { allow: unfinished.length === 0 && isComplete }
  }

  private removeBlankDiagnosis(): void {
    this.consultation.newlyAddedDiagnoses = this.consultation.newlyAddedDiagnoses.filter(row => !row.isEmpty())
  }
}
