import type { ValueControlProps } from '../../../contracts'
import { componentStore } from '../../../registry'

/** A value that one of several handlers keeps, each with a control of its own. */
export function ComplexControl(props: ValueControlProps) {
  const Handler = componentStore.getRegisteredComponent<ValueControlProps>(props.metadata.concept?.conceptHandler)
  return Handler && <Handler {...props} />
}
