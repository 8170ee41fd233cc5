import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { CookieStore } from '../../page/browser/cookies'
import type { Envelope, Results } from '../../records/common'
import type { LoginLocation } from '../../records/metadata'
import type { LoginInformation } from '../../records/user'
import type { Constants } from '../../util/constants/constants'
import type { LocationDomainService } from '../domainServices'
import { loginLocationUuid } from '../loginLocation'

interface Services extends StoreChoice {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Pick<Constants, 'LoginInformation' | 'locationCookieName'>
  readonly offlineService: StoreChoice['offlineService'] & { getItem<T>(key: string): T | null }
}

export class LocationService implements LocationDomainService {
  constructor(private readonly services: Services) {}

  /**
   * All login locations; on a device that serves one location only that one, once somebody has logged in, and until the
   * hospital gives it up. Fails with a text for the user.
   */
  async getAllByTag(): Promise<Envelope<Results<LoginLocation>>> {
    const { constants, offlineService } = this.services
    const login = offlineService.getItem<LoginInformation>(constants.LoginInformation)
    const stored = await storeOf(this.services).getReferenceData<Results<LoginLocation>>('LoginLocations')
    if (login && !offlineService.getItem('allowMultipleLoginLocation')) {
      const all = stored?.data.results ?? []
      // By the name that it has today.
      const own = all.find(({ uuid }) => uuid === login.currentLocation.uuid)
      return { data: { results: own ? [own] : [login.currentLocation, ...all] } }
    }
    if (!stored) throw offlineService.getItem<string>('networkError') || 'Offline data not set up'
    return stored
  }

  async getByUuid(uuid: string): Promise<LoginLocation> {
    const location = await storeOf(this.services).getLocationByUuid(uuid)
    if (!location) throw new Error(`The location ${uuid} is not on this device`)
    return location
  }

  getLoggedInLocation = async () => this.getByUuid(loginLocationUuid(this.services))
  /** Visit locations are known to the server only. */
  getVisitLocation = async () => ({})
}
