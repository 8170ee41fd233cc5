import type { Http, RequestOptions } from '../../page/http'
import type { Constants } from '../../util/constants'

/** What every service over the server is made of. */
export interface ServerServices {
  readonly constants: Constants
  readonly http: Http
}

export const JSON_HEADERS = { Accept: 'application/json', 'Content-Type': 'application/json' }

export type Params = NonNullable<RequestOptions['params']>
