import type { CookieStore } from '../../page/browser/cookies'
import { hasFieldsLike, hasList, isRecord } from '../../page/http/answers'
import type { Results } from '../../records/common'
import type { LoginLocation } from '../../records/metadata'
import type { LocationDomainService } from '../domainServices'
import { loginLocationUuid } from '../loginLocation'
import { RememberedAnswers } from '../rememberedAnswers'
import type { ServerServices } from './serverServices'

export class LocationService implements LocationDomainService {
  private readonly remembered: RememberedAnswers

  constructor(private readonly services: ServerServices & { readonly $zanvikCookieStore: CookieStore }) {
    this.remembered = new RememberedAnswers(services)
  }

  getAllByTag(tags = '', operator = 'ALL') {
    const params = { s: 'byTags', tags, v: 'default', operator }
    return this.remembered.get<Results<LoginLocation>>(this.services.constants.locationUrl, {
      params,
      accepts: hasList('results'),
    })
  }

  async getByUuid(uuid: string): Promise<LoginLocation> {
    return (
      await this.remembered.get<LoginLocation>(`${this.services.constants.locationUrl}/${encodeURIComponent(uuid)}`)
    ).data
  }

  getLoggedInLocation = async () => this.getByUuid(loginLocationUuid(this.services))

  getVisitLocation(locationUuid: string) {
    const url = `${this.services.constants.zanvikVisitLocationUrl}/${encodeURIComponent(locationUuid)}`
    return this.remembered.get<{ readonly uuid: string }>(url, {
      headers: { Accept: 'application/json' },
      // There may be none.
      accepts: place => !isRecord(place) || hasFieldsLike(/^uuid$/)(place),
    })
  }
}
