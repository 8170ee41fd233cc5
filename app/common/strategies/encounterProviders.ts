import type { CookieStore } from '../page/browser/cookies'
import type { PageSession } from '../page/session'
import type { NamedRecord } from '../records/common'
import type { Constants } from '../util/constants/constants'

export interface ProviderSources {
  readonly $zanvikCookieStore: CookieStore
  readonly constants: Constants
  readonly session: Pick<PageSession, 'currentProvider'>
}

/** Whose encounter it is when the record names nobody: the provider that the user acts for, or the user. */
export function encounterProviders({
  $zanvikCookieStore,
  constants,
  session,
}: ProviderSources): readonly NamedRecord[] {
  const actedFor = $zanvikCookieStore.get<{ readonly uuid?: string }>(constants.grantProviderAccessDataCookieName)
  if (actedFor?.uuid) return [{ uuid: actedFor.uuid }]
  return session.currentProvider?.uuid ? [session.currentProvider] : []
}
