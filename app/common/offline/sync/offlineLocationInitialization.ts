import { HttpFailure } from '../../page/http/http'
import type { Results } from '../../records/common'
import type { LoginInformation, ProviderRecord } from '../../records/user'
import { allEnded } from '../../util/calls/allEnded'
import type { Constants } from '../../util/constants/constants'
import { InitialSyncStatus } from '../initialSyncStatus'
import type { OfflineService } from '../offlineService'
import { type StoreChoice, storeOf } from '../store/storeOf'
import { logErrorAnswer } from './download'
import type { EventLogService } from './eventLogService'
import { inTurn } from './inTurn'
import type { LoggingService } from './loggingService'
import { loginLocationAddress, loginLocationPlace } from './loginLocationAddress'
import { keepFormerPlace } from './pull/loadedFiles'
import { currentDatabase } from './syncOutcome'

type Location = LoginInformation['currentLocation']
type Filters = Readonly<Record<string, readonly string[]>>

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'defaultVellicoDb' | 'LoginInformation'>
  readonly eventLogService: EventLogService
  readonly loggingService: Pick<LoggingService, 'logSyncError'>
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
}

/**
 * By patient database and login location, where that lay when the server was asked what concerns it. Earlier versions,
 * which could take a place of a similar name for it, have noted none here: their devices ask once more.
 */
const PLACES = 'loginLocationAreas'

const placesIn = ({ offlineService }: Services) =>
  offlineService.getItem<Readonly<Record<string, string>>>(PLACES) ?? {}

const placeKey = (services: Services, { uuid }: Location) => `${currentDatabase(services)} ${uuid}`

const lastLocation = ({ constants, offlineService }: Services) =>
  offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation

/**
 * Asks which events of the server's log concern the login location, and keeps that with the marker of each category.
 * Answers the identifier of the location.
 */
export const offlineLocationInitialization = (services: Services) => async (): Promise<string> => {
  const location = lastLocation(services)
  if (!location) throw new Error('Nobody is logged in at a location')
  const categories = await services.eventLogService.getEventCategoriesToBeSynced()
  const filters = await askFilters(services, location)
  // A download in another window would write its markers back without the new filters.
  await inTurn(() => keepFilters(services, location, filters))
  // Last, because a device that has them counts as prepared.
  services.offlineService.setItem('eventLogCategories', categories.data)
  return location.uuid
}

/**
 * The hospital can have moved the login location to another area since its first download. The people there would be
 * missing, and registered a second time. To be called within a synchronisation.
 */
export const followLoginLocation = (services: Services) => async (): Promise<void> => {
  const store = storeOf(services)
  const [last, dbName] = [lastLocation(services), currentDatabase(services)]
  // Somebody may have logged in elsewhere in another window.
  if (!last || !dbName || !new InitialSyncStatus(services, dbName, last.uuid).isComplete) return
  const locations = await store.getReferenceData<Results<Location>>('LoginLocations')
  const location = locations?.data.results.find(({ uuid }) => uuid === last.uuid)
  const before = placesIn(services)[placeKey(services, last)]
  if (!location || (await loginLocationPlace(services, location)) === before) return
  try {
    const filters = await askFilters(services, location)
    await keepFilters(services, location, before === undefined ? withoutOpen(filters) : filters)
  } catch (failure) {
    if (!(failure instanceof HttpFailure)) throw failure
    // The next run asks again, and what else is new is worth having meanwhile.
    await logErrorAnswer(services.loggingService, failure)
  }
}

/** For a place that it no longer finds the server lets everything through, which a mere update must not download. */
const withoutOpen = (filters: Filters): Filters =>
  Object.fromEntries(Object.entries(filters).filter(([, values]) => values.length > 0))

async function askFilters(services: Services, location: Location): Promise<Filters> {
  const { eventLogService, offlineService } = services
  const provider = offlineService.getItem<{ readonly results: readonly ProviderRecord[] }>('providerData')?.results[0]
  if (!provider) throw new Error('Nobody who can record anything is logged in')
  const address = await loginLocationAddress(services, location)
  return (await eventLogService.getFilterForCategoryAndLoginLocation(provider.uuid, address, location.uuid)).data
}

async function keepFilters(services: Services, location: Location, filters: Filters): Promise<void> {
  const place = await loginLocationPlace(services, location)
  await allEnded(Object.entries(filters).map(([category, values]) => addFilters(services, category, values)))
  services.offlineService.setItem(PLACES, { ...placesIn(services), [placeKey(services, location)]: place })
}

/**
 * With new filters the log is read from its first event: what they let through has been passed over so far. A category
 * without filters lets everything through, and keeps doing so for all login locations of the database.
 */
async function addFilters(services: Services, category: string, filters: readonly string[]): Promise<void> {
  const store = storeOf(services)
  const { filters: stored, lastReadEventUuid = null } = (await store.getMarker(category)) ?? {}
  const known = new Set(stored)
  const isOpen = lastReadEventUuid !== null && known.size === 0
  const isCovered = isOpen || (filters.length > 0 && filters.every(filter => known.has(filter)))
  const all = isOpen || filters.length === 0 ? [] : [...new Set([...known, ...filters])]
  const database = store.getCurrentDbName()
  if (category === 'patient' && !isCovered && lastReadEventUuid && database)
    keepFormerPlace({ database, services }, lastReadEventUuid)
  if (category === 'encounter') services.offlineService.setItem('initSyncFilter', filters)
  await store.insertMarker(category, isCovered ? lastReadEventUuid : null, all)
}
