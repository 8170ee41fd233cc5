import type { ValueControlProps } from '../../controlProps'
import { texts } from '../../texts'
import { type ListSettings, ServerList } from './ServerList'

export const LOCATIONS = '/openmrs/ws/rest/v1/location?v=custom:(id,name,uuid)'

export const Location = (props: ValueControlProps & ListSettings) => (
  <ServerList {...props} url={LOCATIONS} failure={texts.locationsFailed} />
)
