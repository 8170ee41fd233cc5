import type { ValueControlProps } from '../../contracts'
import { texts } from '../texts'
import { ServerList } from './ServerList'

export const Provider = (props: ValueControlProps) => (
  <ServerList {...props} url="/openmrs/ws/rest/v1/provider?v=custom:(id,name,uuid)" failure={texts.providersFailed} />
)
