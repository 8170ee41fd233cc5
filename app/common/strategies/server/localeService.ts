import { isSetting } from '../../page/http/answers'
import type { LocaleDomainService } from '../domainServices'
import type { ServerServices } from './serverServices'

export class LocaleService implements LocaleDomainService {
  constructor(private readonly services: ServerServices) {}

  allowedLocalesList() {
    const { constants, http } = this.services
    return http.get<string>(constants.globalPropertyUrl, {
      params: { property: 'locale.allowed.list' },
      asText: true,
      accepts: isSetting,
    })
  }
}
