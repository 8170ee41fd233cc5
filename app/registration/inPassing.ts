import type { Http, RequestOptions } from '../common/page/http/http'
import { Constants } from './constants'

/**
 * For questions without whose answer the desk goes on: nobody waits long, and an ended session on the server is no
 * reason to send the clerk to the login. Nor can the clerk do anything about a right that the question needs.
 */
export const inPassing = (http: Pick<Http, 'get'>): Pick<Http, 'get'> => ({
  get: <T>(url: string, options?: RequestOptions) =>
    http.get<T>(url, { ...options, patience: Constants.patience, expected: [401, 403] }),
})
