import { componentFor } from '../../../registry'
import type { ValueControlProps } from '../../controlProps'

/** A value that one of several handlers keeps, each with a control of its own. */
export function ComplexControl(props: ValueControlProps) {
  const Handler = componentFor<ValueControlProps>('value', props.metadata.concept?.conceptHandler)
  return Handler && <Handler {...props} />
}
