import type { Transition } from '@uirouter/core'
import { reaction } from 'mobx'
import { model } from '../../common/page/model'
import { askOnExit, stopAskingOnExit } from '../../common/uiHelper/leaving/confirmations'
import { Constants } from '../constants'
import type { RegistrationServices } from '../registrationServices'

/** Asks before entries are left unsaved, where the hospital wants that. Before a reload the browser does. */
export class LeavePrompt {
  /** Takes the answer, while the question stands. */
  private answer: ((mayLeave: boolean) => void) | undefined = undefined
  private asks: boolean

  constructor(
    private readonly services: RegistrationServices,
    private readonly hasEntries: () => boolean,
  ) {
    this.asks = Boolean(services.settings.descriptor.getConfigValue('showSaveConfirmDialog'))
    model(this, { services: false, hasEntries: false })
  }

  start(): () => void {
    const stop = this.services.router.transitionService.onBefore(
      { exiting: () => true },
      move => !this.mustAsk || this.askFor(move),
    )
    const stopWatching = reaction(
      () => this.mustAsk,
      isNeeded => (isNeeded ? askOnExit(this.services) : stopAskingOnExit()),
    )
    return () => {
      stop()
      stopWatching()
      stopAskingOnExit()
      this.cancelTransition()
    }
  }

  get isOpen(): boolean {
    return this.answer !== undefined
  }

  async onHomeNavigate(event: { preventDefault(): void }): Promise<void> {
    if (!this.mustAsk) return
    event.preventDefault()
    if (await this.confirmationPrompt()) this.services.navigation.openPage(Constants.launcher)
  }

  async mayLeave(): Promise<boolean> {
    return !this.mustAsk || this.confirmationPrompt()
  }

  /** Holds for the rest of this screen. */
  continueWithoutSaving(): void {
    this.asks = false
    this.close(true)
  }

  cancelTransition(): void {
    this.close(false)
  }

  private get mustAsk(): boolean {
    return this.asks && this.hasEntries()
  }

  /** The move begins anew: whoever has gone forward meanwhile would see its screen under the form's address. */
  private async askFor(move: Transition) {
    return (await this.confirmationPrompt()) && move.targetState()
  }

  private confirmationPrompt(): Promise<boolean> {
    this.cancelTransition()
    return new Promise(resolve => {
      this.answer = resolve
    })
  }

  private close(mayLeave: boolean): void {
    this.answer?.(mayLeave)
    this.answer = undefined
  }
}
