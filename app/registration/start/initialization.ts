import type { RuntimeServices } from '../../common/appFramework/runtimeServices'
import { SessionFailure } from '../../common/auth/sessionFailure'
import { openRecords } from '../../common/offline/openRecords'
import type { Database } from '../../common/offline/store/localStore'
import type { StoreChoice } from '../../common/offline/store/storeOf'
import { storeOf } from '../../common/offline/store/storeOf'
import type { Navigation } from '../../common/page/routing/navigation'
import type { DomainServices } from '../../common/strategies/domainServices'
import type { Constants } from '../../common/util/constants/constants'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import { type Settings, settingsOf } from './settings'

/**
 * The reference data that the screens read. The page opens with the search, so that asks for little: on a tablet every
 * question holds the page up.
 */
const REFERENCE_DATA = {
  search: ['identifierTypesConfig', 'addressLevels'],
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

interface Services
  extends RuntimeServices,
    Pick<StoreChoice, 'androidDbService' | 'offlineDbService'>,
    Pick<DomainServices, 'configurationService' | 'locationService'> {
  readonly constants: Constants
  readonly navigation: Navigation
  readonly offlineDbInitialization: () => Promise<Database | undefined>
}

/** The start-up, which runs before the search, the new patient and each patient. */
export class Initialization {
  /** Where the visits of the login location's patients belong. Only a server knows. */
  visitLocation: string | undefined
  private last: Settings | undefined

  constructor(private readonly services: Services) {}

  get settings(): Settings {
    if (!this.last) throw new Error('The registration page has not started yet')
    return this.last
  }

  async run(screens: keyof typeof REFERENCE_DATA): Promise<void> {
    const { appService, authenticator, configurations } = this.services
    await openRecords(this.services)
    await authenticator.authenticateUser()
    const [descriptor, location] = await Promise.all([
      appService.initApp('registration', { app: true, extension: true }),
      screens === 'patients' ? this.loggedInLocation() : undefined,
      this.loadReferenceData(REFERENCE_DATA[screens]),
      screens === 'patients' && configurations.load([OF_VISITS]),
    ])
    this.last = settingsOf(descriptor, configurations, location)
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
    if (names.some(name => stored[name] === undefined)) throw new SessionFailure('REGISTRATION_NOT_SET_UP_KEY')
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
