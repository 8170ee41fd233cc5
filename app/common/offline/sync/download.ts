import {
  failureStatus,
  type Http,
  type HttpAnswer,
  HttpFailure,
  type RequestOptions,
  WRONG_ANSWER,
} from '../../page/http/http'
import type { LoggingService } from './loggingService'

/**
 * A request without an answer for this long counts as one without connection, so that a synchronisation always ends.
 */
export const PATIENCE = 120_000

/** Asks for something of which the device may have a copy. The failure of status 304 says that this copy is current. */
export async function askForChanged<T>(
  http: Pick<Http, 'get'>,
  url: string,
  etag: string | null | undefined,
  options: RequestOptions = {},
): Promise<HttpAnswer<T>> {
  const request = { patience: PATIENCE, ...options }
  if (etag) return http.get<T>(url, { ...request, headers: { ...options.headers, 'If-None-Match': etag } })
  // Asked without a tag, the browser may answer from its cache: with a proxy's page that it once got, again and again.
  return http
    .get<T>(url, request)
    .catch(failure =>
      failureStatus(failure) === WRONG_ANSWER ? http.get<T>(url, { ...request, fresh: true }) : Promise.reject(failure),
    )
}

/** Puts a 4xx or 5xx answer into the error log. A missing connection is no error, nor is a missing login. */
export async function logErrorAnswer(
  loggingService: Pick<LoggingService, 'logSyncError'>,
  failure: unknown,
): Promise<void> {
  if (failure instanceof HttpFailure && failure.status >= 400 && failure.status !== 401)
    await loggingService.logSyncError(failure.url, failure.status, failure.data)
}
