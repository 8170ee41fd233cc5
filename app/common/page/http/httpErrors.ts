import type { Constants } from '../../util/constants/constants'
import type { PageEvents } from '../pageEvents'
import type { Translation } from '../translation'
import type { Http, HttpFailure } from './http'
import { TIMED_OUT } from './timedOutSession'

/** Each page has them in its languages. */
export const FAILURE_TEXTS = {
  unexpected: 'There was an unexpected issue on the server. Please try again',
  noConnection: 'Could not connect to the server. Please check your connection and try again',
  duplicate: 'Duplicate entry error',
  notFound: 'The requested information does not exist',
}

/** Files that an implementation may leave out. */
const OPTIONAL_FILES = /implementation_config|locale_|offlineMetadata/

const field = (record: unknown, name: string): unknown =>
  typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[name] : undefined
const text = (value: unknown) => (typeof value === 'string' ? value : '')
/** A record that breaks a rule is refused with "Invalid Submission". What was wrong with it stands beside that. */
const reasonsOf = (error: unknown): string =>
  [field(error, 'globalErrors'), ...Object.values(field(error, 'fieldErrors') ?? {})]
    .flat()
    .flatMap(reason => text(field(reason, 'message')) || [])
    .join(' ')
/** What the server itself says about a failure; empty when it gives no reason. */
export const serverMessage = ({ data }: HttpFailure) => {
  const error = field(data, 'error')
  return reasonsOf(error) || text(field(error, 'message'))
}
/** A sentence, or the key of one. A failure that the server has no words for comes as an exception's name or "[null]". */
export const isForPeople = (message: string) => /\s|_KEY$/.test(message)
/** The server puts the name of its exception in front, with a colon. */
const sentence = (message: string) => message.slice(message.indexOf(':') + 1).trim()

/** What a person is told for each status; nothing for those that callers deal with. */
const shownTexts: Readonly<Record<number, (failure: HttpFailure) => string>> = {
  0: () => FAILURE_TEXTS.noConnection,
  400: failure => serverMessage(failure) || text(field(failure.data, 'localizedMessage')) || FAILURE_TEXTS.noConnection,
  403: failure => serverMessage(failure) || FAILURE_TEXTS.unexpected,
  404: failure => (OPTIONAL_FILES.test(failure.url) ? '' : FAILURE_TEXTS.notFound),
  405: () => FAILURE_TEXTS.unexpected,
  409: failure => sentence(serverMessage(failure)) || FAILURE_TEXTS.duplicate,
  500: failure => sentence(serverMessage(failure)) || FAILURE_TEXTS.unexpected,
}

const hasTimedOut = (failure: HttpFailure) =>
  failure.status === 403 &&
  (field(failure.data, 'error') ? serverMessage(failure) : text(failure.data)).includes(TIMED_OUT)

interface Services {
  readonly $zanvikTranslate: Translation
  readonly constants: Pick<Constants, 'serverErrorMessages'>
  readonly http: Pick<Http, 'onFailure'>
  readonly pageEvents: PageEvents
}

/**
 * Tells the page of failed requests: a text to show, or that a new login is needed. Callers get their failure all the
 * same.
 */
export function reportHttpFailures({ $zanvikTranslate, constants, http, pageEvents }: Services): () => void {
  return http.onFailure((failure, about) => {
    if (failure.status === 401 || hasTimedOut(failure)) return pageEvents.emit('event:auth-loginRequired')
    const shown = shownTexts[failure.status]?.(failure)
    // The save of a consultation puts these into words of its own.
    const isCallers = constants.serverErrorMessages.some(({ serverMessage }) => serverMessage === shown)
    if (!shown || isCallers) return
    const wordless = failure.status === 409 ? FAILURE_TEXTS.duplicate : FAILURE_TEXTS.unexpected
    const told = isForPeople(shown) ? shown : wordless
    pageEvents.emit('event:serverError', about ? `${about}: ${$zanvikTranslate.translate(told)}` : told)
  })
}
