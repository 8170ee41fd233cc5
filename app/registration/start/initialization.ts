import { REPLACEABLE } from '../../common/appFramework/configurations'
import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import { SessionFailure } from '../../common/auth/sessionFailure'
import type { OfflineService } from '../../common/offline/offlineService'
import { openRecords } from '../../common/offline/openRecords'
import type { Database } from '../../common/offline/store/localStore'
import type { StoreChoice } from '../../common/offline/store/storeOf'
import { storeOf } from '../../common/offline/store/storeOf'
import { model } from '../../common/page/model'
import type { Navigation } from '../../common/page/routing/navigation'
import type { DomainServices } from '../../common/strategies/domainServices'
import { shareCall } from '../../common/util/calls/shareCall'
import type { Constants } from '../../common/util/constants/constants'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import { sameRecord } from '../../common/util/sameRecord'
import { type SearchLook, searchLookOf } from '../search/searchLook'
import { knownNames } from './knownNames'
import { type FormFieldServices, tellUnasked } from './scriptNames'
import { type Settings, settingsOf } from './settings'

/**
 * The reference data that the screens read. The page opens with the search, so that asks for little: on a tablet every
 * question holds the page up.
 */
const REFERENCE_DATA = {
  search: ['identifierTypesConfig', 'addressLevels', 'genderMap'],
  patients: [
    'encounterConfig',
    'patientAttributesConfig',
    'identifierTypesConfig',
    'addressLevels',
    'genderMap',
    'relationshipTypeConfig',
    'relationshipTypeMap',
  ],
}
const OF_VISITS = 'loginLocationToVisitTypeMapping'
/** How the search looked when the page last started, by the user whose privileges decided on its links. */
const LAST_LOOK = 'lastRegistrationSearch'

interface Services
  extends RuntimeServices,
    Pick<StoreChoice, 'androidDbService' | 'offlineDbService'>,
    Pick<DomainServices, 'configurationService' | 'locationService'>,
    FormFieldServices {
  readonly constants: Constants
  readonly navigation: Navigation
  readonly offlineDbInitialization: () => Promise<Database | undefined>
  readonly offlineService: OfflineService
}

/** The start-up, which runs before the search, the new patient and each patient. */
export class Initialization {
  /** Where the visits of the login location's patients belong. Only a server knows. */
  visitLocation: string | undefined
  private last: Settings | undefined
  private shown: SearchLook | undefined = undefined

  constructor(private readonly services: Services) {
    model(this, { services: false, visitLocation: false, last: false, complete: false })
  }

  get settings(): Settings {
    if (!this.last) throw new Error('The registration page has not started yet')
    return this.last
  }

  get look(): SearchLook {
    if (!this.shown) throw new Error('The registration page has not started yet')
    return this.shown
  }

  /**
   * The store takes as long to start as all the rest of the page, and the search needs nothing else of it until somebody
   * searches: a device that has shown the screen before doesn't wait.
   */
  async openSearch(): Promise<void> {
    const { authenticator, offlineService, sessionService } = this.services
    const last = this.last ? null : offlineService.getItem<Partial<Record<string, SearchLook>>>(LAST_LOOK)
    if (!last) return this.run('search')
    await authenticator.authenticateUser()
    // Whoever waits for it hears of a failure. A tablet's store would hold the page up: it starts behind the first screen.
    if (!offlineService.isAndroidApp()) void Promise.allSettled([this.complete()])
    const { uuid } = await sessionService.loadCredentials()
    await sessionService.loadProviders()
    this.shown ??= last[uuid]
    if (!this.shown) await this.complete()
  }

  /** Does what `openSearch` has left for later. If that fails, the next opening of the search waits, and fails too. */
  complete = shareCall(async () => {
    if (this.last) return
    try {
      await this.run('search')
    } catch (failure) {
      this.services.offlineService.deleteItem(LAST_LOOK)
      throw failure
    }
  })

  async run(screens: keyof typeof REFERENCE_DATA): Promise<void> {
    const { appService, authenticator, configurations, pageAccess } = this.services
    await openRecords(this.services)
    await authenticator.authenticateUser()
    const start = appService.initApp('registration', { app: true, extension: true })
    const [descriptor, location] = await Promise.all([
      start,
      screens === 'patients' ? this.loggedInLocation() : undefined,
      this.loadReferenceData(REFERENCE_DATA[screens]),
      screens === 'patients' && configurations.load([OF_VISITS]),
      pageAccess.require('registration', start),
    ])
    this.last = settingsOf(descriptor, configurations, location)
    if (screens === 'patients') await this.services.settingNames.tellUnknown(knownNames(this.last))
    this.show(searchLookOf(this.last))
  }

  private show(look: SearchLook): void {
    const { offlineService, session } = this.services
    if (!sameRecord(look, this.shown)) this.shown = look
    if (session.currentUser) offlineService.setItem(LAST_LOOK, { [session.currentUser.uuid]: look })
  }

  /** What the first patient would wait for. */
  async loadAhead(): Promise<void> {
    await this.services.configurations.load([...REFERENCE_DATA.patients, OF_VISITS])
    await this.loadFieldValidation()
  }

  /** The implementation's validators and section rules. A form waits for them, and a search doesn't. */
  async loadFieldValidation(): Promise<void> {
    const script = (await storeOf(this.services).getConfig('registration'))?.value['fieldValidation.js']
    await this.services.dynamicResourceLoader.includeJs(script as string | undefined, true)
    tellUnasked(this.services, this.settings)
  }

  async findVisitLocation(): Promise<void> {
    const { locationService, sessionService } = this.services
    const loginLocation = sessionService.getLoginLocationUuid()
    if (loginLocation) this.visitLocation = (await locationService.getVisitLocation(loginLocation)).data?.uuid
  }

  /** A form without its kinds of numbers or attributes would save patients without theirs. */
  private async loadReferenceData(names: readonly string[]): Promise<void> {
    const { configurations, configurationService } = this.services
    await configurations.load(names)
    const stored = await configurationService.getConfigurations(names)
    if (names.some(name => stored[name] === undefined && !REPLACEABLE.includes(name)))
      throw new SessionFailure('REGISTRATION_NOT_SET_UP_KEY')
  }

  /** It only fills in a new patient's address, so the desk can do without it. */
  private async loggedInLocation() {
    try {
      return await this.services.locationService.getLoggedInLocation()
    } catch (failure) {
      diagnosticLog('The login location could not be read', failure)
      return undefined
    }
  }
}
