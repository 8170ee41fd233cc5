import type { Http } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { ProviderRecord } from '../../records/user'
import type { Constants } from '../../util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'providerUrl'>
  readonly http: Pick<Http, 'get'>
}

export class ProviderService {
  constructor(private readonly services: Services) {}

  search(text: string) {
    const { constants, http } = this.services
    return http.get<Results<ProviderRecord>>(constants.providerUrl, {
      params: { q: text, v: 'full' },
      firstPart: true,
    })
  }
}
