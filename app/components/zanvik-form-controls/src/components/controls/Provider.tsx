import type { ValueControlProps } from '../../contracts'
import { ServerList } from './ServerList'
import { texts } from './texts'

export const Provider = (props: ValueControlProps) => (
  <ServerList {...props} url="/openmrs/ws/rest/v1/provider?v=custom:(id,name,uuid)" failure={texts.providersFailed} />
)
