import { BrowserLocationConfig, HashLocationService, locationPluginFactory, type UIRouter } from '@uirouter/core'

/** The router's own service for addresses behind "#" adds to the history even when it is told to replace. */
class HashLocation extends HashLocationService {
  /** The address of the state that is open. */
  private accepted: string | undefined

  constructor(router?: UIRouter) {
    super(router as UIRouter)
    // After the router's own hook, which writes the address.
    router?.transitionService.onSuccess({}, () => {
      this.accepted = this._get()
    })
  }

  /**
   * When a move is refused the router puts the open state's address back. After Back that must not replace anything:
   * the earlier screen would be gone from the history, and the next Back would leave the page unasked.
   */
  override url(url?: string, replace = false): string {
    return super.url(url, replace && url !== this.accepted)
  }

  /**
   * The browser tells late of a change. If the address has changed again by then, as by Back while a screen is drawn, the
   * router must hear of the last change alone: hearing of the same address twice, it would take it back.
   */
  override onChange(hear: EventListener) {
    return super.onChange(event => {
      const { hash } = new URL((event as HashChangeEvent).newURL)
      if (hash === window.location.hash) hear(event)
    })
  }

  override _set(_state: unknown, _title: string, url: string, replace: boolean): void {
    if (replace) window.location.replace(`#${url}`)
    else window.location.hash = url
  }
}

export const hashLocationPlugin = locationPluginFactory('hashLocation', false, HashLocation, BrowserLocationConfig)
