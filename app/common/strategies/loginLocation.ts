import type { CookieStore } from '../page/browser/cookies'
import type { LoginLocation } from '../records/metadata'
import type { Constants } from '../util/constants/constants'

interface Services {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Pick<Constants, 'locationCookieName'>
}

/** Where the user is logged in. */
export function loginLocationUuid({ $zanvikCookieStore, constants }: Services): string {
  const location = $zanvikCookieStore.get<{ readonly uuid: string }>(constants.locationCookieName)
  if (!location) throw new Error('Nobody is logged in at a location')
  return location.uuid
}

/** Locations in the order in which people look for them. */
export const byDisplay = (locations: readonly LoginLocation[]): LoginLocation[] =>
  [...locations].sort((one, other) => (one.display ?? '').localeCompare(other.display ?? ''))
