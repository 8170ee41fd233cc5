import type { Http, RequestOptions } from '../../page/http/http'
import type { Constants } from '../../util/constants/constants'
import { DateUtil } from '../../util/dates/dateUtil'
import type { ConfigFileSource } from '../domainServices'

export class LoadConfigService implements ConfigFileSource {
  constructor(private readonly services: { readonly http: Http }) {}

  loadConfig = (url: string, _contextPath: string, options?: RequestOptions) => this.services.http.get(url, options)
}

export class DateTimeFormatter {
  getDateWithoutTime = DateUtil.getDateWithoutTime
}

/** Sends reports of exceptions to the server that the page came from. */
export class LoggingService {
  constructor(private readonly services: { readonly http: Http }) {}

  log(errorDetails: object): void {
    const headers = { 'Content-Type': 'application/json' }
    // Nobody can do anything about a report that doesn't arrive.
    this.services.http.post('/log', errorDetails, { headers, unnoticed: true }).catch(() => undefined)
  }
}

export class AppInfoStrategy {
  constructor(private readonly services: { readonly constants: Pick<Constants, 'vellicoVersion'> }) {}

  getVersion = () => this.services.constants.vellicoVersion
}
