import type { UIRouter } from '@uirouter/core'

/** How controllers move between the states of a page and between pages. */
export interface Navigation {
  /** Name of the state that is open, empty before the first. */
  readonly current: string
  readonly parameters: Readonly<Record<string, unknown>>
  go(state: string, parameters?: Record<string, unknown>, options?: { reload?: boolean; replace?: boolean }): Promise<void>
  /** Leaves this page for an address relative to it, such as "../home/index.html#/login". Another state of this page starts it afresh too. */
  openPage(address: string): void
  reloadPage(): void
}

export class RouterNavigation implements Navigation {
  constructor(private readonly services: { router: UIRouter }) {}

  get current(): string {
    return this.services.router.globals.current.name ?? ''
  }

  get parameters() {
    return { ...this.services.router.globals.params }
  }

  async go(state: string, parameters?: Record<string, unknown>, { reload = false, replace = false } = {}): Promise<void> {
    await this.services.router.stateService.go(state, parameters, { reload, location: replace ? 'replace' : true })
  }

  openPage(address: string): void {
    const isThisPage = new URL(address, window.location.href).pathname === window.location.pathname
    window.location.assign(address)
    if (isThisPage) window.location.reload()
  }

  reloadPage(): void {
    window.location.reload()
  }
}
