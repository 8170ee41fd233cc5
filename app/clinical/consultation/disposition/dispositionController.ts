import type { Consultation } from '../../../common/domain/consultation/consultation'
import { ObservationFilter } from '../../../common/domain/observationFilter'
import { Load } from '../../../common/page/load/load'
import { model } from '../../../common/page/model'
import type { DispositionRecord, ObservationRecord } from '../../../common/records/encounter'
import type { VisitSummary } from '../../../common/uiHelper/display/visitSummary'
import { pause } from '../../../common/util/calls/pause'
import type { ClinicalServices } from '../../clinicalServices'
import { visitHistoryInitialization, visitSummaryInitialization } from '../../start/patientInitialization'
import type { BoardInputs } from '../boardState'
import { type DispositionAction, DispostionActionMapper, offeredIn } from './dispositionActions'

/** A silent network doesn't hold up the board for longer. What was known when the page was opened will do then. */
const PATIENCE = 3000

interface Choices {
  readonly actions: readonly DispositionAction[]
  readonly visit: VisitSummary | undefined
  readonly noteConceptUuid: string | undefined
}

const standing = (disposition: DispositionRecord | null | undefined) => (disposition?.voided ? undefined : disposition)

/** The board for what happens to the patient next. It writes nothing until the person has changed something. */
export class DispositionController {
  readonly choices: Load<Choices>
  dispositionCode: string | null
  /** Absent while the note is the one that the disposition has. */
  private typedNote: string | undefined = undefined
  private readonly consultation: Consultation
  /** As the board found it. */
  private readonly found: DispositionRecord | null | undefined

  constructor(
    private readonly services: ClinicalServices,
    private readonly inputs: BoardInputs,
  ) {
    this.consultation = inputs.consultation
    this.found = standing(this.consultation.disposition)
    this.dispositionCode = this.found?.code ?? null
    this.choices = new Load(
      () => this.readChoices(),
      ({ actions }) => actions.length === 0,
    )
    model(this, { services: false, inputs: false })
  }

  start(): void {
    this.consultation.preSaveHandler.register('dispositionSaveHandlerKey', () => this.saveDispositions())
    void this.choices.run()
  }

  leave(): void {
    this.saveDispositions()
  }

  /** With the one that is recorded, also when it could not be chosen now. */
  get dispositionActions(): readonly DispositionAction[] {
    const { actions = [], visit } = this.choices.value ?? {}
    const offered = actions.length ? offeredIn(visit, actions) : []
    const code = this.found?.code
    if (!code || offered.some(action => action.code === code)) return offered
    return [...offered, { code, name: this.nameOf(code) }]
  }

  get dispositionNote(): string {
    return this.typedNote ?? String(this.noteIn(this.found)?.value ?? '')
  }

  get canChange(): boolean {
    return this.choices.state === 'shown' && !this.isRetrospectiveMode()
  }

  /** A note is saved only with a disposition, and only where the server has a concept for it. */
  get canWriteNote(): boolean {
    return this.canChange && Boolean(this.dispositionCode && this.choices.value?.noteConceptUuid)
  }

  isRetrospectiveMode(): boolean {
    return Boolean(this.services.retrospectiveEntryService.getRetrospectiveEntry())
  }

  showWarningForEarlierDispositionNote(): boolean {
    return !this.dispositionCode && Boolean(this.consultation.disposition)
  }

  /** The note belonged to the earlier choice. */
  choose(code: string | null): void {
    this.dispositionCode = code || null
    this.writeNote('')
  }

  writeNote(text: string): void {
    this.typedNote = text
    this.consultation.markEdited()
  }

  private saveDispositions(): void {
    if (this.typedNote === undefined) return
    const { consultation, dispositionCode: code } = this
    const saved = consultation.encounter.disposition
    const cancelled = saved && { ...saved, voided: true, voidReason: 'Cancelled during encounter' }
    consultation.disposition = code
      ? {
          additionalObs: this.notesToSave(this.typedNote),
          dispositionDateTime: saved?.dispositionDateTime,
          code,
          conceptName: this.nameOf(code),
        }
      : cancelled
  }

  private notesToSave(value: string): ObservationRecord[] {
    const saved = this.noteIn(standing(this.consultation.encounter.disposition))
    const uuid = this.choices.value?.noteConceptUuid
    return uuid ? new ObservationFilter().filter([{ concept: { uuid }, ...saved, value }]) : []
  }

  private noteIn(disposition: DispositionRecord | null | undefined): ObservationRecord | undefined {
    const uuid = this.choices.value?.noteConceptUuid
    return disposition?.additionalObs?.find(({ concept, voided }) => !voided && (!uuid || concept.uuid === uuid))
  }

  private nameOf(code: string): string {
    const action = this.choices.value?.actions.findLast(each => each.code === code)
    return action?.name ?? String(this.found?.conceptName ?? code)
  }

  private async readChoices(): Promise<Choices> {
    const { dispositionService } = this.services
    const known = () => this.inputs.visitSummary
    const [note, disposition, visit] = await Promise.all([
      dispositionService.getDispositionNoteConcept(),
      dispositionService.getDispositionActions(),
      Promise.race([this.readVisit().catch(known), pause(PATIENCE).then(known)]),
    ])
    const actions = new DispostionActionMapper().map(disposition.data.results[0]?.answers ?? [])
    return { actions, visit, noteConceptUuid: note.data.results[0]?.uuid }
  }

  /** Since the patient's page was opened, somebody may have given her a bed, or sent her home and had her back. */
  private async readVisit(): Promise<VisitSummary | undefined> {
    const { patientContext, visitSummary } = this.inputs
    const known = await visitSummaryInitialization(this.services, visitSummary?.uuid)
    if (known && !known.stopDateTime) return known
    const { activeVisit } = await visitHistoryInitialization(this.services, patientContext.patient.uuid)
    return visitSummaryInitialization(this.services, activeVisit?.uuid)
  }
}
