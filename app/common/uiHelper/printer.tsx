import { UIRouterContext, type UIRouterReact } from '@uirouter/react'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { Http } from '../page/http'
import type { Markup } from '../page/markup'
import type { MessagingService } from '../page/messages'
import { ServicesContext } from '../page/screen'
import type { PageSession } from '../page/session'
import { printInFrame } from './printFrame'
import type { Spinner } from './spinner'

interface Services {
  readonly http: Pick<Http, 'get'>
  readonly markup: Pick<Markup, 'draw'>
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly router: UIRouterReact
  readonly session: Pick<PageSession, 'isBeingPrinted'>
  readonly spinner: Pick<Spinner, 'show' | 'hide' | 'isWaiting'>
}

const passed = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

/** Prints what is drawn for the purpose, never the page itself. */
export class Printer {
  private open = 0

  constructor(private readonly services: Services) {}

  /** Prints a layout of the implementation, filled in with the data. */
  async print(templateUrl: string, data: Readonly<Record<string, unknown>>): Promise<void> {
    const draw = async () => {
      const { data: layout } = await this.services.http.get<string>(templateUrl, { asText: true, withCredentials: true })
      return this.services.markup.draw(layout, data, { keepScripts: true })
    }
    await this.run(draw, 500)
  }

  /** Prints a view of our own. */
  async printFromScope(view: ReactNode, afterPrint?: () => void): Promise<void> {
    await this.run(async () => view, 50, afterPrint)
  }

  /** Widgets read the flag while they are made, so it is set before anything else. */
  private async run(draw: () => Promise<ReactNode>, interval: number, afterPrint?: () => void): Promise<void> {
    const { session, messagingService, spinner } = this.services
    session.isBeingPrinted = true
    this.open++
    let handle: ReturnType<Spinner['show']> | undefined
    try {
      const view = await draw()
      handle = spinner.show()
      await printInFrame(await this.markupOf(view, interval), this.services.http)
    } catch {
      messagingService.showMessage('error', 'PRINT_FAILED')
      return
    } finally {
      this.open--
      session.isBeingPrinted = this.open > 0
      if (handle) spinner.hide(handle)
    }
    afterPrint?.()
  }

  /** Draws the view beside the page and waits until its widgets have loaded what they show. */
  private async markupOf(view: ReactNode, interval: number): Promise<string> {
    const holder = document.createElement('div')
    const root = createRoot(holder)
    const content = (
      <ServicesContext value={this.services}>
        <UIRouterContext.Provider value={this.services.router}>{view}</UIRouterContext.Provider>
      </ServicesContext>
    )
    try {
      flushSync(() => root.render(content))
      await this.quiet(interval)
      return holder.innerHTML
    } finally {
      root.unmount()
    }
  }

  /** What one widget has loaded may be drawn with others that load in turn: it must be quiet twice. */
  private async quiet(interval: number): Promise<void> {
    for (let looks = 0; looks < 2; ) {
      await passed(interval)
      looks = this.services.spinner.isWaiting ? 0 : looks + 1
    }
  }
}
