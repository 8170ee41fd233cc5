import { Rejection, RejectType, type UIRouter } from '@uirouter/core'
import { SessionFailure } from '../auth/sessionFailure'
import type { ErrorDetails } from '../offline/sync/loggingService'
import type { Clock } from '../page/clock'
import { HttpFailure } from '../page/http'
import type { MessagingService } from '../page/messages'
import { diagnosticLog } from '../util/diagnosticLog'

interface Services {
  readonly clock: Clock
  readonly loggingService: { log(details: ErrorDetails): unknown }
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly router: UIRouter
}

const KEPT = 100

/** The calls that led to an exception, innermost first. */
function framesOf(exception: unknown): string[] {
  const lines = exception instanceof Error ? (exception.stack ?? '').split('\n') : []
  return lines.map(line => line.trim()).filter(line => line.startsWith('at '))
}

const causeOf = (exception: unknown) => (exception instanceof Error && exception.cause !== undefined ? String(exception.cause) : '')

/** A move to another screen that was overtaken or refused is no exception; one that failed brings its reason along. */
const reasonOf = (reason: unknown) => (reason instanceof Rejection ? reason.type === RejectType.ERROR && reason.detail : reason)

/** People hear of these where they arise, or need not, as of a request without a network. */
const isToldAlready = (reason: unknown) => reason instanceof HttpFailure || reason instanceof SessionFailure

/** Whatever no code has caught is told, kept for the server, and goes no further. */
export class ExceptionHandler {
  /** What went wrong on this page of late, for those who look into it. */
  readonly exceptions: ErrorDetails[] = []
  private readonly handled = new WeakSet<object>()

  constructor(private readonly services: Services) {}

  /** Hears of what escapes from handlers, timers, promises, components and the moves between screens. */
  watch(): () => void {
    // Without an exception it is a notice of the browser's own, or one that it keeps to itself when a page opens from a file.
    const onError = ({ error, message }: ErrorEvent) => this.handle(error ?? (message.startsWith('ResizeObserver') ? null : message))
    const onRejection = ({ reason }: PromiseRejectionEvent) => this.handle(reason)
    window.addEventListener('error', onError)
    window.addEventListener('unhandledrejection', onRejection)
    this.services.router.stateService.defaultErrorHandler((rejection: unknown) => {
      const reason = reasonOf(rejection)
      if (reason && !isToldAlready(reason)) reportError(reason)
    })
    return () => {
      window.removeEventListener('error', onError)
      window.removeEventListener('unhandledrejection', onRejection)
    }
  }

  /** The browser has written the exception to its console by now. */
  private handle(rejection: unknown): void {
    const exception = reasonOf(rejection)
    if (!exception || isToldAlready(exception) || this.isRepeated(exception)) return
    try {
      const details = this.describe(exception)
      this.services.loggingService.log(details)
      this.services.messagingService.showMessage('error', details.errorMessage)
      this.exceptions.splice(0, this.exceptions.length - KEPT + 1)
      this.exceptions.push(details)
    } catch (failure) {
      diagnosticLog('Error logging failed', failure)
    }
  }

  /** One exception can be heard of twice, as by a component and by a promise. */
  private isRepeated(exception: unknown): boolean {
    if (typeof exception !== 'object' || exception === null) return false
    const isRepeated = this.handled.has(exception)
    this.handled.add(exception)
    return isRepeated
  }

  private describe(exception: unknown): ErrorDetails {
    return {
      timestamp: this.services.clock.now(),
      browser: navigator.userAgent,
      errorUrl: window.location.href,
      errorMessage: String(exception),
      stackTrace: framesOf(exception),
      cause: causeOf(exception),
    }
  }
}
