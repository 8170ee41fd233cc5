import { BrowserLocationConfig, HashLocationService, locationPluginFactory, type UIRouter } from '@uirouter/core'

/** The router writes the address at 9999. */
const BEFORE_WRITING = 10_000

/** Marks an entry of the history that the router has seen. One without it is that of a link which was just pressed. */
const SEEN = 'seen'
const markEntry = () => window.history.replaceState(SEEN, '')

/** The router's own service for addresses behind "#" adds to the history even when it is told to replace. */
class HashLocation extends HashLocationService {
  /** The address of the state that is open. */
  private accepted: string | undefined
  /** What the browser's address was when the router last heard of it or wrote it. */
  private known = window.location.hash
  /** Where a link leads that was pressed while a state was opened, and of which the router has not heard. */
  private asked: string | undefined
  /** Whether the browser's address is that of a link pressed on the open screen. */
  private isPressed = false
  private noted: HashChangeEvent | undefined

  constructor(router?: UIRouter) {
    super(router as UIRouter)
    markEntry()
    router?.transitionService.onSuccess({}, () => this.noteUnheard(), { priority: BEFORE_WRITING })
    // After the router's own hook, which writes the address.
    router?.transitionService.onSuccess({}, () => {
      this.accepted = this._get()
      this.isPressed = false
      if (this.asked !== undefined) window.location.hash = this.asked
      this.asked = undefined
    })
  }

  private noteUnheard(): void {
    const { hash } = window.location
    this.asked = hash === this.known ? undefined : hash
  }

  /**
   * When a move is refused the router puts the open state's address back. After Back that must not replace anything:
   * the earlier screen would be gone from the history, and the next Back would leave the page unasked. The entry of a
   * link goes, or the next Back would follow it.
   */
  override url(url?: string, replace = false): string {
    const isPutBack = url !== undefined && url === this.accepted && url !== this._get()
    if (!isPutBack) return super.url(url, replace)
    const { isPressed } = this
    super.url(url, isPressed)
    if (isPressed) window.history.back()
    return super.url()
  }

  /**
   * The browser tells late of a change. If the address has changed again by then, as by Back while a screen is drawn, the
   * router must hear of the last change alone: hearing of the same address twice, it would take it back.
   */
  override onChange(hear: EventListener) {
    return super.onChange(event => {
      const { hash } = new URL((event as HashChangeEvent).newURL)
      if (hash !== window.location.hash) return
      this.note(event as HashChangeEvent)
      this.known = hash
      hear(event)
    })
  }

  /** Once for all who hear of a change. */
  private note(change: HashChangeEvent): void {
    if (change === this.noted) return
    this.noted = change
    this.isPressed = window.history.state !== SEEN && new URL(change.oldURL).hash === `#${this.accepted}`
    markEntry()
  }

  override _set(_state: unknown, _title: string, url: string, replace: boolean): void {
    // The entry of a link that was pressed meanwhile comes after that of the state which has opened.
    if (replace || this.asked !== undefined) window.location.replace(`#${url}`)
    else window.location.hash = url
    markEntry()
    this.known = window.location.hash
  }
}

export const hashLocationPlugin = locationPluginFactory('hashLocation', false, HashLocation, BrowserLocationConfig)
