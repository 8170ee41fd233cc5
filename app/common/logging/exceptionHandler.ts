import { Rejection, RejectType, type UIRouter } from '@uirouter/core'
import { SessionFailure } from '../auth/sessionFailure'
import type { ErrorDetails } from '../offline/sync/loggingService'
import { CodeNotFetched } from '../page/http/fetchedCode'
import { isAccountedFor } from '../page/load/load'
import type { MessagingService } from '../page/messages/messages'
import type { Clock } from '../util/dates/clock'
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
  if (!(exception instanceof Error) || !exception.stack) return []
  // Some browsers put the exception's text, of any number of lines, above the frames.
  const frames = exception.stack.replace(String(exception), '').split('\n')
  return frames.map(frame => frame.trim()).filter(Boolean)
}

const causeOf = (exception: unknown) =>
  exception instanceof Error && exception.cause !== undefined ? String(exception.cause) : ''

/** A move to another screen that was overtaken or refused is no exception; one that failed brings its reason along. */
const reasonOf = (reason: unknown) =>
  reason instanceof Rejection ? reason.type === RejectType.ERROR && reason.detail : reason

/** What keeps somebody from going on without being a fault of the program. */
function obstacleOf(exception: unknown): string | undefined {
  if (exception instanceof SessionFailure) return exception.reason
  return exception instanceof CodeNotFetched ? 'SERVER_DOES_NOT_ANSWER_KEY' : undefined
}

/** Whatever no code has caught is told, kept for the server, and goes no further. */
export class ExceptionHandler {
  /** What went wrong on this page of late, for those who look into it. */
  readonly exceptions: ErrorDetails[] = []
  private readonly handled = new WeakSet<object>()

  constructor(private readonly services: Services) {}

  /** Hears of what escapes from handlers, timers, promises, components and the moves between screens. */
  watch(): () => void {
    // Without an exception it is a notice of the browser's own, or one that it keeps to itself when a page opens from a
    // file.
    const onError = ({ error, message }: ErrorEvent) =>
      this.handle(error ?? (message.startsWith('ResizeObserver') ? null : message))
    const onRejection = (event: PromiseRejectionEvent) => {
      const reason = reasonOf(event.reason)
      if (!reason || isAccountedFor(reason) || obstacleOf(reason)) event.preventDefault()
      this.handle(event.reason)
    }
    window.addEventListener('error', onError)
    window.addEventListener('unhandledrejection', onRejection)
    this.services.router.stateService.defaultErrorHandler((rejection: unknown) => {
      const reason = reasonOf(rejection)
      if (obstacleOf(reason)) this.handle(reason)
      else if (reason && !isAccountedFor(reason)) reportError(reason)
    })
    return () => {
      window.removeEventListener('error', onError)
      window.removeEventListener('unhandledrejection', onRejection)
    }
  }

  /** The browser has written a fault of the program to its console by now. */
  private handle(rejection: unknown): void {
    const exception = reasonOf(rejection)
    const obstacle = obstacleOf(exception)
    if (obstacle) this.services.messagingService.showMessage('error', obstacle)
    else if (exception && !isAccountedFor(exception) && !this.isRepeated(exception)) this.record(exception)
  }

  private record(exception: unknown): void {
    try {
      const details = this.describe(exception)
      this.services.loggingService.log(details)
      this.services.messagingService.showMessage('error', details.errorMessage)
      this.exceptions.push(details)
      if (this.exceptions.length > KEPT) this.exceptions.shift()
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
