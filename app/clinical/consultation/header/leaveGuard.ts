import type { HookResult, Transition } from '@uirouter/core'
import { model } from '../../../common/page/model'
import { closeAllDialogs } from '../../../common/ui/Dialog'
import { stopAskingOnExit } from '../../../common/uiHelper/leaving/confirmations'
import type { ClinicalServices } from '../../clinicalServices'
import { DASHBOARD, HOLDING_STATE } from '../../routing'
import type { ConsultationHolder } from '../holder'
import type { ConsultationSave } from '../save/consultationSave'
import { isBoard } from './boards'
import type { BoardValidation } from './boardValidation'

type Answer = 'save' | 'dontSave' | 'cancel'
type Services = Pick<ClinicalServices, 'clinicalAppConfigService' | 'messagingService' | 'router'>

interface Parts {
  readonly holder: ConsultationHolder
  readonly saving: ConsultationSave
  readonly validation: BoardValidation
}

const isLeft = (move: Transition, stateName: string) => move.exiting().some(({ name }) => name === stateName)

/** Looks at every move: one within the consultation needs valid boards, one out of it an answer of the person. */
export class LeaveGuard {
  /** There while the question is open. */
  answer: ((answer: Answer) => void) | undefined = undefined
  /** The move that the person has agreed to. */
  private released: Transition | undefined = undefined
  private readonly showSaveConfirmDialogConfig: boolean

  constructor(
    private readonly services: Services,
    private readonly parts: Parts,
  ) {
    this.showSaveConfirmDialogConfig = services.clinicalAppConfigService.value('showSaveConfirmDialog') === true
    model(this, { services: false, parts: false, released: false })
  }

  /** A question after every look would be answered unread. */
  get isArmed(): boolean {
    return this.showSaveConfirmDialogConfig && this.parts.holder.current.isEdited
  }

  check(move: Transition): HookResult {
    if (move.ignored() || move.originalTransition() === this.released) return true
    if (this.answer || this.parts.saving.isUnderWay) return false
    const keepsConsultation = !isLeft(move, HOLDING_STATE)
    const staysInside = keepsConsultation && move.$to().includes[DASHBOARD]
    if (!staysInside && this.isArmed) return this.askFor(move)
    if (keepsConsultation && !this.mayLeaveBoard(move)) return false
    return this.withFreshDashboard(move)
  }

  /** For what leaves the page, or changes what the consultation is recorded for. */
  async mayLeave(): Promise<boolean> {
    if (this.answer || this.parts.saving.isUnderWay) return false
    return !this.isArmed || this.ask()
  }

  /** Until the next edit nothing is asked any more. */
  standDown(): void {
    this.parts.holder.current.isEdited = false
    stopAskingOnExit()
  }

  private mayLeaveBoard(move: Transition): boolean {
    const { holder, validation } = this.parts
    return holder.isBoardStale || !move.exiting().some(({ name }) => isBoard(name)) || validation.passes()
  }

  private withFreshDashboard(move: Transition): HookResult {
    const isOld = move.to().name === DASHBOARD && this.parts.holder.dashboardDirty && !isLeft(move, DASHBOARD)
    return isOld ? move.targetState().withParams({ dashboardCachebuster: Math.random() }) : true
  }

  private async askFor(move: Transition) {
    closeAllDialogs()
    if (!(await this.ask())) return false
    this.released = move.originalTransition()
    // A visit's page would keep the consultation, with all that was given up, and know nothing of what was saved.
    const reload = isLeft(move, HOLDING_STATE) ? move.options().reload : HOLDING_STATE
    return move.targetState().withOptions({ reload, reloadState: this.stateNamed(reload) })
  }

  private stateNamed(reload: unknown) {
    const { stateRegistry } = this.services.router
    return reload === true ? stateRegistry.root() : reload ? stateRegistry.matcher.find(reload as string) : undefined
  }

  private async ask(): Promise<boolean> {
    const answer = await new Promise<Answer>(resolve => {
      this.answer = resolve
    })
    this.answer = undefined
    // Given up even if the move fails: the page may have to leave for the login.
    if (answer === 'dontSave') this.standDown()
    return answer === 'save' ? this.save() : answer === 'dontSave'
  }

  /** What could not be changed any more, such as a stopped drug, is told on this patient's page, and must be read there. */
  private async save(): Promise<boolean> {
    return (await this.parts.saving.store()) && this.services.messagingService.messages.error.length === 0
  }
}
