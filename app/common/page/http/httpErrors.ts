import type { Constants } from '../../util/constants/constants'
import type { PageEvents } from '../pageEvents'
import type { Translation } from '../translation'
import { isPage } from './answers'
import type { Http, HttpFailure } from './http'
import { TIMED_OUT } from './timedOutSession'

type KnownMessages = Pick<Constants, 'serverErrorMessages'>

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
const words = (value: unknown) => (isPage(value) ? '' : text(value))
/** A record that breaks a rule is refused with "Invalid Submission". What was wrong with it stands beside that. */
const reasonsOf = (error: unknown): string =>
  [field(error, 'globalErrors'), ...Object.values(field(error, 'fieldErrors') ?? {})]
    .flat()
    .flatMap(reason => words(field(reason, 'message')) || [])
    .join(' ')
/** What the server itself says about a failure; empty when it gives no reason. */
export const serverMessage = ({ data }: HttpFailure) => {
  const error = field(data, 'error')
  return reasonsOf(error) || words(field(error, 'message'))
}
/**
 * A message of the server in words for people: ours for what the app knows, else its own sentence, or the key of one. A
 * failure that the server has no words for comes as an exception's name or "[null]".
 */
export function inWords(message: string, { serverErrorMessages }: KnownMessages): string | undefined {
  const known = serverErrorMessages.find(({ serverMessage }) => serverMessage === message)
  return known?.clientMessage ?? (/\s|_KEY$/.test(message) ? message : undefined)
}
/** The server puts the name of its exception in front, with a colon. */
const sentence = (failure: HttpFailure) => {
  const message = serverMessage(failure)
  return message.slice(message.indexOf(':') + 1).trim()
}

/** What the server gives as the reason, by the status of its answer. */
const reasons: Readonly<Record<number, (failure: HttpFailure) => string>> = {
  400: failure => serverMessage(failure) || words(field(failure.data, 'localizedMessage')),
  403: serverMessage,
  409: sentence,
  500: sentence,
}

/** Why the server has refused something, as people are told it; nothing when it has no words for them. */
export const refusalInWords = (failure: HttpFailure, known: KnownMessages): string | undefined =>
  inWords(reasons[failure.status]?.(failure) ?? '', known)

/** What a person is told without such words; nothing of what callers deal with. */
const wordlessTexts: Readonly<Record<number, (failure: HttpFailure) => string>> = {
  0: () => FAILURE_TEXTS.noConnection,
  400: failure => (serverMessage(failure) ? FAILURE_TEXTS.unexpected : FAILURE_TEXTS.noConnection),
  403: () => FAILURE_TEXTS.unexpected,
  404: failure => (OPTIONAL_FILES.test(failure.url) ? '' : FAILURE_TEXTS.notFound),
  405: () => FAILURE_TEXTS.unexpected,
  409: () => FAILURE_TEXTS.duplicate,
  500: () => FAILURE_TEXTS.unexpected,
}

const hasTimedOut = (failure: HttpFailure) =>
  failure.status === 403 &&
  (field(failure.data, 'error') ? serverMessage(failure) : text(failure.data)).includes(TIMED_OUT)

interface Services {
  readonly $zanvikTranslate: Translation
  readonly constants: KnownMessages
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
    const refusal = refusalInWords(failure, constants)
    // The save of a consultation tells these itself.
    const isCallers = constants.serverErrorMessages.some(({ clientMessage }) => clientMessage === refusal)
    const told = refusal ?? wordlessTexts[failure.status]?.(failure)
    if (!told || isCallers) return
    pageEvents.emit('event:serverError', about ? `${about}: ${$zanvikTranslate.translate(told)}` : told)
  })
}
