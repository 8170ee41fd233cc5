import type { AddressMatch } from '../../records/metadata'
import type { LoginInformation } from '../../records/user'
import { ofName } from '../../util/text/text'
import { type StoreChoice, storeOf } from '../store/storeOf'
import type { EventLogService } from './eventLogService'

type Location = LoginInformation['currentLocation']

interface AddressLevel {
  readonly addressField: string
}

interface Services extends StoreChoice {
  readonly eventLogService: Pick<EventLogService, 'getAddressForLoginLocation'>
}

/** As many as the places of one name in a country can be. */
const LIMIT = 5000

const levelsOf = async (services: StoreChoice) =>
  (await storeOf(services).getReferenceData<readonly AddressLevel[]>('AddressHierarchyLevels'))?.data ?? []

/** Where a login location lies, in its own words: they tell whether it has been moved. */
export const loginLocationPlace = async (services: StoreChoice, location: Location): Promise<string> =>
  (await levelsOf(services)).map(({ addressField }) => location[addressField] ?? '').join('\n')

/** The server's identifier of the place in which a login location lies; nothing when nobody knows. */
export async function loginLocationAddress(services: Services, location: Location): Promise<string | undefined> {
  const levels = await levelsOf(services)
  const level = levels.findLastIndex(({ addressField }) => (location[addressField] ?? null) !== null)
  const addressField = levels[level]?.addressField
  const searchString = addressField && location[addressField]
  if (!addressField || !searchString) return undefined
  const { data } = await services.eventLogService.getAddressForLoginLocation({
    searchString: String(searchString),
    addressField,
    limit: LIMIT,
  })
  const namesAbove = levels.slice(0, level).map(above => location[above.addressField])
  const places = data.filter(place => liesIn(place, namesAbove))
  // The server also finds places whose names only contain this one.
  const [place = places[0]] = ofName(places, String(searchString), ({ name }) => [name])
  return place?.uuid
}

/** Whether the places around this one are named like these, the last of them the nearest. */
function liesIn({ parent }: AddressMatch, namesAbove: readonly unknown[]): boolean {
  return !parent || (parent.name === namesAbove.at(-1) && liesIn(parent, namesAbove.slice(0, -1)))
}
