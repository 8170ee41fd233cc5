/*
 * Runs the head of the consultation: it opens boards, saves, and decides with the guard whether
 * the person may go. Moves end in navigation, and the router's hooks report back: arrive notes
 * where the person is, stay picks up moves that failed. The holder carries what outlives a single
 * board, such as the last board's address and isBoardStale, which is true from a save until the
 * next screen arrives. After a save reopen must run, so that nobody goes on working on a board of
 * the old consultation. Nothing is hooked up until start, whose result undoes it.
 */
import { RejectType, type Transition } from '@uirouter/core'
import type { Extension } from '../../../common/appFramework/extension'
import { titleTranslate } from '../../../common/i18n/titleTranslate'
import { model } from '../../../common/page/model'
import { passingTime } from '../../../common/page/passingTime'
import { isScreen, targetOf } from '../../../common/page/routing/targetOf'
import { closeAllDialogs, isDialogOpen } from '../../../common/ui/Dialog'
import { shareCall } from '../../../common/util/calls/shareCall'
import { DateUtil } from '../../../common/util/dates/dateUtil'
import type { ClinicalServices } from '../../clinicalServices'
import { DASHBOARD } from '../../routing'
import type { PatientInputs } from '../../start/patientInitialization'
import type { ConsultationHolder } from '../holder'
import { ConsultationSave } from '../save/consultationSave'
import { isBoard, OWN_PARAMETERS } from './boards'
import { BoardValidation } from './boardValidation'
import { LeaveGuard } from './leaveGuard'
import { Renewal } from './renewal'

const LONGEST_NAME = 18
const CUT = '...'

export interface ConsultationInputs extends PatientInputs {
  readonly consultationContext: ConsultationHolder
}

/** The head of the dashboard and of all boards: it moves between them, guards the way out, and saves. */
export class ConsultationController {
  readonly availableBoards: readonly Extension[]
  readonly guard: LeaveGuard
  private readonly allowsPatientSwitch: boolean
  private readonly holder: ConsultationHolder
  private readonly renewal: Renewal
  private readonly saving: ConsultationSave
  private readonly validation: BoardValidation

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: ConsultationInputs,
  ) {
    const { clinicalAppConfigService } = services
    const holder = inputs.consultationContext
    // Save, guard and the way to the dashboard share this one instance. It remembers the message
    // it last showed, so whichever asks next also withdraws it.
    const validation = new BoardValidation(services, holder)
    const saving = new ConsultationSave(services, holder, validation, inputs.patientContext.patient)
    this.availableBoards = clinicalAppConfigService.getAllConsultationBoards()
    this.allowsPatientSwitch = clinicalAppConfigService.value('allowPatientSwitchOnConsultation') === true
    this.guard = new LeaveGuard(services, { holder, saving, validation })
    this.holder = holder
    this.renewal = new Renewal(services, holder, {
      // Tells the renewal when it would get in the way: during a save, an unanswered question or
      // an open dialog.
      isBusy: () => saving.isUnderWay || this.guard.answer !== undefined || isDialogOpen(),
      reopen: () => services.spinner.forAjaxPromise(this.reopen()),
    })
    this.saving = saving
    this.validation = validation
    model(this, { services: false, inputs: false, save: false, reopen: false })
  }

  start() {
    const { consultationGuard, router } = this.services
    // onSuccess tells only of moves that end after it is registered, so the screen already on show
    // is noted by hand.
    this.arrive()
    // Each entry is a function that undoes its own registration. One left out of this list would
    // go on acting after the header is gone.
    const ends = [
      router.transitionService.onBefore({}, move => this.guard.check(move)),
      router.transitionService.onSuccess({}, () => this.arrive()),
      router.transitionService.onError({}, move => this.stay(move)),
      consultationGuard.answerBy(() => this.mayLeave()),
      this.renewal.start(),
    ]
    return () => {
      for (const end of ends) end()
    }
  }

  /** Whether the dashboard itself is shown, not a board. */
  stateChange(): boolean {
    return !isBoard(this.services.clinicalController.stateName)
  }

  get currentBoard(): Extension | undefined {
    const { clinicalController, router } = this.services
    const { parameters, stateName } = clinicalController
    // Two boards can share a state, so the parameters that tell them apart are compared as well as
    // the state name.
    return this.availableBoards.find(board =>
      isScreen(targetOf(router, this.addressOf(board)), stateName, parameters, OWN_PARAMETERS),
    )
  }

  getTitle(board: Extension): string {
    return titleTranslate(key => this.services.$zanvikTranslate.translate(key), board)
  }

  getShorterName(text: string | undefined): string | undefined {
    // Eighteen characters pass whole; of nineteen, the first fifteen are kept before the dots, so
    // the result is never longer than LONGEST_NAME.
    return text && text.length > LONGEST_NAME ? `${text.slice(0, LONGEST_NAME - CUT.length)}${CUT}` : text
  }

  enablePatientSearch(): boolean {
    return this.allowsPatientSwitch
  }

  isInEditEncounterMode(): boolean {
    return Boolean(this.services.clinicalController.parameters.encounterUuid)
  }

  /** That of a consultation which goes on only because it holds what is not saved. */
  get earlierDay(): string | undefined {
    const { encounterDateTime } = this.holder.current
    // Both must hold: the renewal is waiting for a save, and the consultation's date is not
    // today's. One from yesterday with nothing waiting gives undefined.
    const isEarlier = this.renewal.waitsForSave && !DateUtil.isSameDate(encounterDateTime, passingTime())
    return isEarlier ? (DateUtil.formatDateWithoutTime(encounterDateTime) ?? undefined) : undefined
  }

  async showBoard(index: number): Promise<void> {
    const board = this.availableBoards[index]
    this.services.clinicalController.collapseControlPanel()
    // An index without a board, or that of the board on show, only collapses the panel.
    if (board && board !== this.currentBoard) await this.open(this.addressOf(board))
  }

  async openConsultation(): Promise<void> {
    const [first = {}] = this.availableBoards
    closeAllDialogs()
    this.services.clinicalController.collapseControlPanel()
    // Returns to the board last visited; the first one serves when none has been noted yet.
    await this.open(this.holder.lastConsultationTabUrl ?? this.addressOf(first))
  }

  async gotoPatientDashboard(): Promise<void> {
    // encounterUuid is cleared because its presence is what counts as editing an encounter.
    if (this.validation.passes()) await this.go(DASHBOARD, { encounterUuid: undefined })
  }

  saveAndContinue(): void {
    // Without an open question there is no answer function, and the call does nothing.
    this.guard.answer?.('save')
  }

  continueWithoutSaving(): void {
    this.guard.answer?.('dontSave')
  }

  cancelTransition(): void {
    this.guard.answer?.('cancel')
  }

  /** A second press joins the save that is under way. */
  readonly save = shareCall(async () => {
    // Read before the save, since saving can change what it is worked out from.
    const { earlierDay } = this
    if (!(await this.saving.store())) return
    await this.reopen()
    // Comes after the reopening: a consultation of an earlier day was kept only for its unsaved
    // content, so the renewal can now look again.
    if (earlierDay) await this.renewal.look()
  })

  /**
   * Gives a saved consultation a board of its own. The dashboard, which needs nothing, stands in for one that fails,
   * unless the person is on the way to another screen.
   */
  private readonly reopen = shareCall(async () => {
    const { current } = this.services.navigation
    // The router ignores a move to the state and parameters it already has; the random value makes
    // this a different one. If it succeeds, arrive clears isBoardStale and the next line is
    // skipped.
    if (this.holder.isBoardStale && isBoard(current)) await this.go(current, { cachebuster: Math.random() })
    if (this.holder.isBoardStale && !this.services.router.globals.transition) await this.go(DASHBOARD, {})
  })

  /** The page may stay after all, so a save is followed by its board here too. */
  private async mayLeave(): Promise<boolean> {
    // The guard may save, so reopen can judge isBoardStale only afterwards. The guard stands down
    // last, and only if leaving is allowed.
    const mayLeave = await this.guard.mayLeave()
    await this.reopen()
    if (mayLeave) this.guard.standDown()
    return mayLeave
  }

  private arrive(): void {
    const { currentBoard, holder } = this
    holder.isBoardStale = false
    if (this.stateChange()) {
      holder.dashboardDirty = false
      return
    }
    // Where no board matches, the address noted earlier is kept.
    if (currentBoard) holder.lastConsultationTabUrl = this.addressOf(currentBoard)
  }

  /** The move that was to follow a save was not made, or the person has returned from it at once. */
  private stay(move: Transition): void {
    const { type } = move.error()
    // An ignored move counts only if no other is under way. A superseded one is left alone,
    // because the newer move will arrive or end here itself.
    const hasReturned = type === RejectType.IGNORED && !this.services.router.globals.transition
    if (type === RejectType.ERROR || type === RejectType.ABORTED || hasReturned) void this.reopen()
  }

  private addressOf(board: Extension): string {
    const { clinicalController, urlHelper } = this.services
    return urlHelper.boardRoute(board, clinicalController.parameters)
  }

  private async open(address: string): Promise<void> {
    const target = targetOf(this.services.router, address)
    // An address that leads to no known state ends in a message, and the person stays where she
    // is.
    if (!target) return this.services.messagingService.showMessage('error', 'CLINICAL_BOARD_UNKNOWN_KEY')
    const { currentTab } = this.services.clinicalController.parameters
    await this.go(target.state, { ...target.parameters, currentTab })
  }

  /** Whoever refuses or fails a move has told the person why. */
  private async go(state: string, parameters: Record<string, unknown>): Promise<void> {
    // A refused move ends normally for the callers, so reopen has to look at isBoardStale to learn
    // whether it arrived.
    await Promise.allSettled([this.services.navigation.go(state, parameters)])
  }
}
