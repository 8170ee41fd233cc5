import type { ValueControlProps } from '../../controlProps'
import { texts } from '../../texts'
import { type ListSettings, ServerList } from './ServerList'

export const PROVIDERS = '/openmrs/ws/rest/v1/provider?v=custom:(id,name,uuid)'

export const Provider = (props: ValueControlProps & ListSettings) => (
  <ServerList {...props} url={PROVIDERS} failure={texts.providersFailed} />
)
