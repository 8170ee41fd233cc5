import type { DatedAnswer } from '../../util/dates/clock'
import { platform } from '../../util/platform'
import { isDone } from './answers'
import { inWholeSeconds } from './border'
import { decode, isOfRecords, isWrong } from './decoding'
import { watchProgress } from './progress'
import { hasTimedOut } from './timedOutSession'
import { isPart, wholeList } from './wholeList'
import { type HttpAdapter, type HttpRequest, type HttpResponse, xhrAdapter } from './xhrAdapter'

export type QueryValue = string | number | boolean | null | undefined

export interface RequestOptions {
  /** A list becomes one parameter for each element; absent and null values are left out. */
  readonly params?: Readonly<Record<string, QueryValue | readonly QueryValue[]>>
  readonly headers?: Readonly<Record<string, string>>
  /** Milliseconds for the whole request, in place of the default `patience`. */
  readonly timeout?: number
  /**
   * Milliseconds in which something must arrive or leave. A large file on a slow connection may take as long as it
   * needs.
   */
  readonly patience?: number
  /** The server itself must answer, never a cache. */
  readonly fresh?: boolean
  /** Goes out under whatever session the browser holds, as does what ends that session. */
  readonly underAnySession?: boolean
  /** Statuses that the caller reckons with: the request fails all the same, but nobody is told. */
  readonly expected?: readonly number[]
  /** Nobody is told of any failure, and nobody is asked to log in for this. */
  readonly unnoticed?: boolean
  /** What to send in place of a record that the server refuses, if there is anything. Nobody is told of the first refusal. */
  readonly amended?: () => Promise<object | undefined>
  /** Whose record is sent. The person may be with another patient by now, so a failure is told with the name. */
  readonly about?: string
  /**
   * Whether an answer holds what was asked for; one that doesn't fails as `WRONG_ANSWER`. So does any page, unless a
   * text or a file is asked for without this.
   */
  readonly accepts?: (data: unknown) => boolean
  /** Of a long list the first records will do: somebody is typing, and the next letter leaves fewer. */
  readonly firstPart?: boolean
  /** The answer is text that must not be decoded: a script, a template. */
  readonly asText?: boolean
  /** The answer is a picture or another file, given as a `Blob`. */
  readonly asFile?: boolean
}

export interface HttpAnswer<T = unknown> {
  readonly data: T
  readonly status: number
  header(name: string): string | null
}

/** A request that got no answer (`status` -1), or one that says no; 304 is among these. */
export class HttpFailure extends Error {
  override readonly name = 'HttpFailure'

  constructor(
    readonly status: number,
    readonly data: unknown,
    readonly url: string,
    /** What the request carried. */
    readonly sent?: unknown,
  ) {
    super(status === NO_ANSWER ? `No answer from ${url}` : `${url} answered ${status}`)
  }
}

type FailureListener = (failure: HttpFailure, about?: string) => void

export const NO_ANSWER = -1
/** "Bad gateway": something between device and server has answered in the server's place. */
export const WRONG_ANSWER = 502
/** The highest status that the server itself gives. */
export const SERVER_ERROR = 500

/** A weak network often neither answers nor refuses, and nothing may wait for it for ever. */
export const DEFAULT_PATIENCE = 30_000
/** A device has most of each screen itself. Of the rest it can soon say that it needs the server. */
const PATIENCE_FOR_READING = platform === 'web' ? DEFAULT_PATIENCE : 10_000

/** How the server refuses a record for what it holds. Of an order it says so with 500. */
const REFUSED_RECORD: readonly number[] = [400, 500]

export const failureStatus = (failure: unknown): number | undefined =>
  failure instanceof HttpFailure ? failure.status : undefined

/** Nobody has answered, or somebody between here and the server. What was sent may have been done all the same. */
export function isWithoutAnswer(failure: unknown): boolean {
  const status = failureStatus(failure)
  return status === NO_ANSWER || Number(status) > SERVER_ERROR
}

function pairs(name: string, values: readonly QueryValue[]): string[] {
  return values
    .filter(value => value !== null && value !== undefined)
    .map(value => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`)
}

export function withQuery(url: string, params: RequestOptions['params'] = {}): string {
  const query = Object.entries(params)
    .flatMap(([name, value]) => pairs(name, [value].flat()))
    .join('&')
  return query ? `${url}${url.includes('?') ? '&' : '?'}${query}` : url
}

const DEFAULT_HEADERS = { Accept: 'application/json, text/plain, */*', 'Content-Type': 'application/json' }

/** The page's one way to the server. */
export class Http {
  private readonly failureListeners = new Set<FailureListener>()
  /** Headers that the page adds to every request. */
  readonly pageHeaders: Record<string, string> = {}
  /** While the browser holds somebody else's session, a request that needs one fails with 401 and is never made. */
  isSessionForeign: () => boolean | Promise<boolean> = () => false
  /** Some servers answer 401 for a missing right, too. Whoever has a session there is not to log in, and hears a 403. */
  hasSession: () => Promise<boolean> = async () => false
  /** Hears what time it was at the server when a record left it. */
  onDatedAnswer: ((answer: DatedAnswer) => void) | undefined
  /** The latest date that the server has put on a record, in milliseconds; 0 before the first. */
  latestDate = 0
  /** What a slow server may have been about to answer: whoever asks for it again gets more time. */
  private readonly givenUp = new Set<string>()
  /** Set while a sheet is made. It comes when all of it has ended, so nothing gets more time there. */
  isForPaper = false
  private server: { readonly hostURL: string; readonly origin: string } | undefined

  constructor(
    private readonly services: { constants: { readonly hostURL: string } },
    private readonly adapter: HttpAdapter = xhrAdapter,
  ) {}

  /**
   * Of a list always the whole, however many records the server hands out at a time, unless a part is asked for. Such an
   * answer has no headers: a tag would tell of the first part alone.
   */
  get = async <T>(url: string, options: RequestOptions = {}): Promise<HttpAnswer<T>> => {
    const first = await this.send<T>('GET', url, undefined, options)
    const { firstPart, params = {} } = options
    if (firstPart || 'startIndex' in params || 'limit' in params || !isPart(first.data)) return first
    const whole = await wholeList(first.data, async startIndex => {
      return (await this.send('GET', url, undefined, { ...options, params: { ...params, startIndex } })).data
    })
    return { status: first.status, data: whole as T, header: () => null }
  }

  delete = <T>(url: string, options?: RequestOptions) =>
    this.send<T>('DELETE', url, undefined, { accepts: isDone, ...options })

  post = async <T>(url: string, body?: object, options: RequestOptions = {}): Promise<HttpAnswer<T>> => {
    const { amended, expected = [] } = options
    if (!amended) return this.send<T>('POST', url, body, options)
    try {
      return await this.send<T>('POST', url, body, { ...options, expected: [...expected, ...REFUSED_RECORD] })
    } catch (failure) {
      if (!(failure instanceof HttpFailure && REFUSED_RECORD.includes(failure.status))) throw failure
      const other = await amended()
      if (other) return this.send<T>('POST', url, other, options)
      throw this.report(failure, options)
    }
  }

  /** Hears of every failure before the caller does; cannot change what the caller gets. */
  onFailure(listener: FailureListener): () => void {
    this.failureListeners.add(listener)
    return () => void this.failureListeners.delete(listener)
  }

  /**
   * The session's cookie goes to the OpenMRS of the configured server, or of the page's own origin when none is
   * configured. What lies beside it (configuration, the event log) needs none.
   */
  private takesCookies(url: string): boolean {
    const { origin, pathname } = new URL(url, window.location.href)
    return /^\/openmrs(\/|$)/.test(pathname) && origin === this.serverOrigin()
  }

  private serverOrigin(): string {
    const { hostURL } = this.services.constants
    // A download asks this thousands of times, and an address takes long to read.
    if (this.server?.hostURL !== hostURL)
      this.server = { hostURL, origin: new URL(hostURL || '/', window.location.href).origin }
    return this.server.origin
  }

  private async send<T>(
    method: string,
    url: string,
    data: object | undefined,
    options: RequestOptions = {},
  ): Promise<HttpAnswer<T>> {
    const address = withQuery(url, options.params)
    const withCredentials = this.takesCookies(address)
    if (withCredentials && !options.underAnySession && (await this.isSessionForeign()))
      throw this.report(new HttpFailure(401, null, address, data), options)
    const getsMore = this.givenUp.has(address) && !this.isForPaper
    const ownPatience = method === 'GET' && !getsMore ? PATIENCE_FOR_READING : DEFAULT_PATIENCE
    const request = {
      method,
      url: address,
      headers: this.headersFor(data, options),
      body: JSON.stringify(data, inWholeSeconds),
      withCredentials,
      asFile: options.asFile ?? false,
      timeout: options.timeout ?? 0,
    }
    const answer = await this.carry(request, options.patience ?? (options.timeout ? undefined : ownPatience))
    const fail = (status: number, told?: unknown) => this.report(new HttpFailure(status, told, address, data), options)
    if (!answer) throw fail(NO_ANSWER)
    const { status } = answer
    const lacksRight = status === 401 && withCredentials && !options.underAnySession && (await this.hasSession())
    if (status < 200 || status >= 300) throw fail(lacksRight ? 403 : status, decode(answer.data, address))
    const told = options.asText ? answer.data : decode(answer.data, address)
    if (isWrong(told, answer.data, address, options)) throw fail(WRONG_ANSWER, told)
    return { ...answer, data: told as T }
  }

  /** The server refuses the first request after a session has expired, whatever it asks, and takes it the second time. */
  private async carry(request: HttpRequest, patience: number | undefined): Promise<HttpResponse | undefined> {
    const first = await this.carryOnce(request, patience)
    return first && (await hasTimedOut(first)) ? this.carryOnce(request, patience) : first
  }

  private async carryOnce(request: HttpRequest, patience: number | undefined): Promise<HttpResponse | undefined> {
    const { end, ...progress } = watchProgress(patience)
    const asked = Date.now()
    const answer = await this.adapter({ ...request, ...progress }).finally(end)
    const dated = isOfRecords(request.url) ? Date.parse(answer?.header('Date') ?? '') : Number.NaN
    // An earlier one is that of a photo, say, which the browser has kept since.
    if (dated >= this.latestDate) {
      this.latestDate = dated
      this.onDatedAnswer?.({ asked, answered: Date.now(), dated })
    }
    if (progress.signal.aborted) this.givenUp.add(request.url)
    return answer
  }

  private headersFor(data: object | undefined, { fresh, headers }: RequestOptions): Record<string, string> {
    const { 'Content-Type': type, ...others } = {
      ...DEFAULT_HEADERS,
      ...this.pageHeaders,
      ...(fresh && { 'Cache-Control': 'no-cache' }),
      ...headers,
    }
    // Where there is no content, its type would only make the browser ask first whether the request is allowed.
    return data ? { 'Content-Type': type, ...others } : others
  }

  private report(failure: HttpFailure, { about, expected = [], unnoticed }: RequestOptions): HttpFailure {
    if (!unnoticed && !expected.includes(failure.status))
      for (const listener of this.failureListeners) listener(failure, about)
    return failure
  }
}
