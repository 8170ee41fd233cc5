import type { ValueControlProps } from '../../controlProps'
import { texts } from '../../texts'
import { ServerList } from './ServerList'

export const PROVIDERS = '/openmrs/ws/rest/v1/provider?v=custom:(id,name,uuid)'

export const Provider = (props: ValueControlProps) => (
  <ServerList {...props} url={PROVIDERS} failure={texts.providersFailed} />
)
