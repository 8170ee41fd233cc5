import { Rejection, type UIRouter } from '@uirouter/core'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { CookieStore } from '../browser/cookies'
import { onMoveGivenUp } from './givenUpMoves'
import { mayOpen, openInNewWindow } from './links'

/** How controllers move between the states of a page and between pages. */
export interface Navigation {
  /** Name of the state that is open, empty before the first. */
  readonly current: string
  readonly parameters: Readonly<Record<string, unknown>>
  /**
   * Fails as soon as the person goes elsewhere: whoever waits must not be busy with what nobody waits for any more.
   * `reload` opens the state afresh, but not those around it, which may hold what is not saved yet.
   */
  go(
    state: string,
    parameters?: Record<string, unknown>,
    options?: { reload?: boolean; replace?: boolean },
  ): Promise<void>
  /**
   * Leaves this page for an address relative to it, such as "../home/index.html#/login". Another state of this page
   * starts it afresh too. An address without an allowed scheme leads nowhere.
   */
  openPage(address: string, options?: { replace?: boolean }): void
  /** Goes where a link to this address would, and like a link nowhere for a scheme such as "javascript:". */
  follow(address: string, options?: { inNewWindow?: boolean }): void
  reloadPage(): void
}

export class RouterNavigation implements Navigation {
  constructor(
    private readonly services: { readonly $zanvikCookieStore: Pick<CookieStore, 'share'>; readonly router: UIRouter },
  ) {}

  get current(): string {
    return this.services.router.globals.current.name ?? ''
  }

  get parameters() {
    return { ...this.services.router.globals.params }
  }

  async go(
    state: string,
    parameters?: Record<string, unknown>,
    { reload = false, replace = false } = {},
  ): Promise<void> {
    const { router } = this.services
    let stopHearing = () => {}
    const givenUp = new Promise<never>((_, fail) => {
      stopHearing = onMoveGivenUp(router, () => fail(Rejection.superseded()))
    })
    const move = router.stateService.go(state, parameters, {
      reload: reload && state,
      location: replace ? 'replace' : true,
    })
    try {
      await Promise.race([move, givenUp])
    } finally {
      stopHearing()
    }
  }

  openPage(address: string, { replace = false } = {}): void {
    const { history, location } = window
    if (!mayOpen(address)) diagnosticLog('Not opened', address)
    else if (new URL(address, location.href).pathname === location.pathname) {
      // Unseen by the router, which would open the state in the page that is about to go.
      history[replace ? 'replaceState' : 'pushState'](null, '', address)
      location.reload()
    } else location[replace ? 'replace' : 'assign'](address)
  }

  follow(address: string, { inNewWindow = false } = {}): void {
    if (inNewWindow) {
      this.services.$zanvikCookieStore.share()
      openInNewWindow(address)
    } else if (mayOpen(address)) window.location.assign(address)
  }

  reloadPage(): void {
    window.location.reload()
  }
}
