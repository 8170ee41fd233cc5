import { type Http, type HttpAnswer, HttpFailure, type RequestOptions } from '../../page/http/http'
import type { LoggingService } from './loggingService'

/**
 * A request without an answer for this long counts as one without connection, so that a synchronisation always ends.
 */
export const PATIENCE = 120_000

/** Asks for something of which the device may have a copy. The failure of status 304 says that this copy is current. */
export const askForChanged = <T>(
  http: Pick<Http, 'get'>,
  url: string,
  etag: string | null | undefined,
  options: RequestOptions = {},
): Promise<HttpAnswer<T>> =>
  http.get<T>(url, {
    patience: PATIENCE,
    ...options,
    headers: { ...options.headers, ...(etag ? { 'If-None-Match': etag } : {}) },
  })

/** Puts a 4xx or 5xx answer into the error log. A missing connection is no error. */
export async function logErrorAnswer(
  loggingService: Pick<LoggingService, 'logSyncError'>,
  failure: unknown,
): Promise<void> {
  if (failure instanceof HttpFailure && failure.status >= 400)
    await loggingService.logSyncError(failure.url, failure.status, failure.data)
}
