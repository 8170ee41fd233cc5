import { useTranslate } from '../../page/translation'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'

interface ProviderProps {
  creatorName?: string | null
  providerName?: string | null
  providerDate?: DateValue
}

/** Who recorded something, for whom, and at what time. */
export function ProviderDirective({ creatorName, providerName, providerDate }: ProviderProps) {
  const translate = useTranslate()
  const isOther = creatorName && providerName && creatorName !== providerName
  const creator = isOther ? `${isolated(creatorName)} ${translate('on behalf of')} ` : ''
  const time = providerDate ? ` ${DateUtil.formatTime(providerDate)} ` : ''
  return <span>{`${creator}${isolated(providerName ?? '')}${time}`}</span>
}
