import type { Http, RequestOptions } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'

/** What every service over the server is made of. */
export interface ServerServices {
  readonly constants: Constants
  readonly http: Http
}

/** The implementation's settings for the page; none before the page has started. */

export const JSON_HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' }

export type Params = NonNullable<RequestOptions['params']>
