import { useServices } from '../../page/screen'
import type { ProviderRecord } from '../../records/user'
import { ProviderDirective } from '../../uiHelper/display/ProviderDirective'
import type { DateValue } from '../../util/dates/dateUtil'
import type { Uses } from './services'

type Provider = { readonly uuid?: unknown; readonly name?: unknown } | null | undefined

/** What was saved on the device may know its provider by the identifier alone. */
function providerName(provider: Provider, current: ProviderRecord | null): string | undefined {
  if (provider?.name) return String(provider.name)
  return current && provider?.uuid === current.uuid ? (current.name as string | undefined) : undefined
}

export const useProviderName = (provider: Provider) =>
  providerName(provider, useServices<Uses<'session'>>().session.currentProvider)

/** A record of who made it, with one provider or a list of them. */
export interface Signed {
  readonly creatorName?: unknown
  readonly provider?: unknown
  readonly providers?: unknown
}

/** Who recorded something, for whom, and at what time. */
export function Signature({ of, date }: { of: Signed; date?: DateValue }) {
  const name = useProviderName((of.providers as Provider[] | undefined)?.[0] ?? (of.provider as Provider))
  return <ProviderDirective creatorName={of.creatorName as string} providerName={name} providerDate={date} />
}
