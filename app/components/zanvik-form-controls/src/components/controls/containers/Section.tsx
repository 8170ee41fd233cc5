import { AddMore } from '../../AddMore'
import type { ControlProps } from '../../controlProps'
import { Legend, Members, useCollapse } from './collapsible'

/** Controls that belong together on the screen only. */
export function Section(props: ControlProps) {
  const [isCollapsed, toggle] = useCollapse(props)
  return (
    <fieldset className="form-builder-fieldset">
      <AddMore {...props} />
      <Legend {...props} isCollapsed={isCollapsed} onToggle={toggle} />
      <Members {...props} isCollapsed={isCollapsed} />
    </fieldset>
  )
}
