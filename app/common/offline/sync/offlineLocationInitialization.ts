import type { LoginInformation, ProviderRecord } from '../../records/user'
import { allEnded } from '../../util/calls/allEnded'
import type { Constants } from '../../util/constants/constants'
import type { OfflineService } from '../offlineService'
import { type StoreChoice, storeOf } from '../store/storeOf'
import type { EventLogService } from './eventLogService'
import { inTurn } from './inTurn'
import { loginLocationAddress } from './loginLocationAddress'
import { keepFormerPlace } from './pull/loadedFiles'

interface Services extends StoreChoice {
  readonly constants: Pick<Constants, 'LoginInformation'>
  readonly eventLogService: EventLogService
  readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem' | 'isAndroidApp'>
}

/**
 * Asks which events of the server's log concern the login location, and keeps that with the marker of each category.
 * Answers the identifier of the location.
 */
export const offlineLocationInitialization = (services: Services) => async (): Promise<string> => {
  const { constants, eventLogService, offlineService } = services
  const location = offlineService.getItem<LoginInformation>(constants.LoginInformation)?.currentLocation
  const provider = offlineService.getItem<{ readonly results: readonly ProviderRecord[] }>('providerData')?.results[0]
  if (!location || !provider) throw new Error('Nobody who can record anything is logged in')
  const address = await loginLocationAddress(services, location)
  const categories = await eventLogService.getEventCategoriesToBeSynced()
  const { data: filters } = await eventLogService.getFilterForCategoryAndLoginLocation(
    provider.uuid,
    address,
    location.uuid,
  )
  // A download in another window would write its markers back without the new filters.
  await inTurn(() =>
    allEnded(Object.entries(filters).map(([category, values]) => addFilters(services, category, values))),
  )
  // Last, because a device that has them counts as prepared.
  offlineService.setItem('eventLogCategories', categories.data)
  return location.uuid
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
