import type { ValueControlProps } from '../../contracts'
import { ServerList } from './ServerList'
import { texts } from './texts'

export const Location = (props: ValueControlProps) => (
  <ServerList {...props} url="/openmrs/ws/rest/v1/location?v=custom:(id,name,uuid)" failure={texts.locationsFailed} />
)
