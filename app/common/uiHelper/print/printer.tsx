import { UIRouterContext, type UIRouterReact } from '@uirouter/react'
import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { fetchedCode } from '../../page/http/fetchedCode'
import type { Http } from '../../page/http/http'
import type { Markup } from '../../page/markup/markup'
import type { MessagingService } from '../../page/messages/messages'
import type { Navigation } from '../../page/routing/navigation'
import { ServicesContext } from '../../page/screen'
import type { PageSession } from '../../page/session'
import { BrokenFile } from '../../util/brokenFile'
import { pause } from '../../util/calls/pause'
import type { Constants } from '../../util/constants/constants'
import { diagnosticLog } from '../../util/diagnosticLog'
import { platform } from '../../util/platform'
import { Spinner } from '../spinner/spinner'
import { printInFrame } from './printFrame'

interface Services {
  readonly constants: Pick<Constants, 'hostURL'>
  readonly http: Pick<Http, 'isForPaper'>
  readonly layoutFiles: Pick<Http, 'get'>
  readonly markup: Markup
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly navigation: Pick<Navigation, 'parameters'>
  readonly router: UIRouterReact
  readonly session: Pick<PageSession, 'isBeingPrinted'>
  readonly spinner: Pick<Spinner, 'show' | 'hide' | 'isWaiting'>
}

/**
 * Milliseconds between two looks at whether anything still loads. An implementation's layout is given a second in all.
 */
const LOOK_EVERY = { layout: 500, view: 50 }

/** React draws part by part, each upon a message. On a busy device a timer rings before they are delivered. */
const messagesDelivered = () =>
  new Promise<void>(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })

/**
 * A sheet shows what was on the screen when the print was asked for. Its controls may be made after the person has gone
 * on to the next patient, and would read that one's address.
 */
function servicesOfSheet(services: Services): Services {
  const { navigation, session } = services
  return Object.create(services, {
    navigation: { value: Object.create(navigation, { parameters: { value: navigation.parameters } }) },
    session: { value: Object.create(session, { isBeingPrinted: { value: true } }) },
    // The page behind a device's sheet may still ask a server that hangs.
    ...(platform !== 'web' && { spinner: { value: new Spinner() } }),
  })
}

/**
 * Prints what is drawn for the purpose, never the page itself. It shows that it is busy, and tells of its own failure.
 * It waits for all that its widgets hand to the `spinner` of their services, online also for what the page has handed
 * there; a print must never be.
 */
export class Printer {
  constructor(private readonly services: Services) {}

  /** Prints a layout of the implementation, filled in with the data. */
  async print(templateUrl: string, data: Readonly<Record<string, unknown>>): Promise<void> {
    const draw = async () =>
      (await fetchedCode(import('../../page/markup/drawing'))).drawLayout(this.services.markup, templateUrl, data)
    await this.run(draw, LOOK_EVERY.layout)
  }

  /** Prints a view of our own. */
  async printFromScope(view: ReactNode, afterPrint?: () => void): Promise<void> {
    if (await this.run(async () => view, LOOK_EVERY.view)) afterPrint?.()
  }

  /** Answers whether it has printed. */
  private async run(draw: () => Promise<ReactNode>, interval: number): Promise<boolean> {
    const { constants, http, layoutFiles, messagingService, spinner } = this.services
    const drawnWith = servicesOfSheet(this.services)
    const busy = spinner.show()
    const sheet = async () => this.markupOf(await draw(), drawnWith, interval)
    try {
      http.isForPaper = true
      const markup = await sheet().finally(() => {
        http.isForPaper = false
      })
      await printInFrame(markup, layoutFiles, constants.hostURL)
      return true
    } catch (failure) {
      diagnosticLog('Printing failed', failure)
      messagingService.showMessage('error', 'PRINT_FAILED')
      if (failure instanceof BrokenFile) messagingService.showMessage('error', String(failure))
      return false
    } finally {
      spinner.hide(busy)
    }
  }

  /**
   * Draws the view beside the page and waits until its widgets have loaded what they show. One that breaks would leave
   * an empty sheet.
   */
  private async markupOf(view: ReactNode, services: Services, interval: number): Promise<string> {
    const holder = document.createElement('div')
    const failures: unknown[] = []
    const root = createRoot(holder, { onUncaughtError: failure => failures.push(failure) })
    const content = (
      <ServicesContext value={services}>
        <UIRouterContext.Provider value={services.router}>{view}</UIRouterContext.Provider>
      </ServicesContext>
    )
    try {
      flushSync(() => root.render(content))
      await this.quiet(services.spinner, interval)
      if (failures.length > 0) throw failures[0]
      return holder.innerHTML
    } finally {
      root.unmount()
    }
  }

  /** What one widget has loaded may be drawn with others that load in turn: it must be quiet twice. */
  private async quiet(spinner: Services['spinner'], interval: number): Promise<void> {
    let quietLooks = 0
    while (quietLooks < 2) {
      await pause(interval)
      await messagesDelivered()
      quietLooks = spinner.isWaiting ? 0 : quietLooks + 1
    }
  }
}
