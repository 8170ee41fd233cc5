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
  /** Where a link leads, if the last press was on one. */
  private pressed: string | undefined

  constructor(
    private readonly services: RegistrationServices,
    private readonly hasEntries: () => boolean,
  ) {
    this.asks = Boolean(services.settings.descriptor.getConfigValue('showSaveConfirmDialog'))
    model(this, { services: false, hasEntries: false, pressed: false })
  }

  start(): () => void {
    const stop = this.services.router.transitionService.onBefore(
      { exiting: () => true },
      move => !this.mustAsk || this.askFor(move),
    )
    const note = ({ target }: Event) => {
      this.pressed = (target as Element).closest('a')?.href
    }
    window.addEventListener('click', note, true)
    const stopWatching = reaction(
      () => this.mustAsk,
      isNeeded => (isNeeded ? askOnExit(this.services) : stopAskingOnExit()),
    )
    return () => {
      stop()
      window.removeEventListener('click', note, true)
      stopWatching()
      stopAskingOnExit()
      this.cancelTransition()
    }
  }

  get isOpen(): boolean {
    return this.answer !== undefined
  }

  /**
   * A busy page hears no keys. Whoever has pressed that of "New patient" meanwhile types on at once, and must not write
   * the next patient over this one: so the link leads on when the work is done, unless something is left to be saved.
   */
  async followLinkAfter(work: Promise<unknown>): Promise<void> {
    await work
    if (this.pressed && !this.hasEntries()) await this.services.spinner.forAjaxPromise(this.moveTo(this.pressed))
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

  /** Ends when the page has moved, or was to stay. */
  private async moveTo(address: string): Promise<void> {
    const { navigation, router } = this.services
    const { href } = window.location
    navigation.follow(address)
    if (window.location.href === href) return
    // The router hears of the new address a moment later.
    const stopHearing = await new Promise<() => void>(hear => {
      const stop = router.urlService.onChange(() => hear(() => stop()))
    })
    stopHearing()
    // It tells by itself of a move that fails.
    await router.globals.transition?.promise.catch(() => undefined)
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
