import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'

interface ProviderProps {
  creatorName?: string | null
  providerName?: string | null
  providerDate?: DateValue
}

/** Who recorded something, for whom, and at what time. */
export function ProviderDirective({ creatorName, providerName, providerDate }: ProviderProps) {
  const creator =
    creatorName && providerName && creatorName !== providerName ? `${isolated(creatorName)} on behalf of ` : ''
  const time = providerDate ? ` ${DateUtil.formatTime(providerDate)} ` : ''
  return <span>{`${creator}${isolated(providerName ?? '')}${time}`}</span>
}
