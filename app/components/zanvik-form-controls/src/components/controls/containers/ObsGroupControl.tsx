import { classNames } from '../../../../../../common/ui/classNames'
import { AddMore } from '../../AddMore'
import type { ControlProps } from '../../controlProps'
import { useRefused } from '../../useRefused'
import { Legend, Members, useCollapse } from './collapsible'

/** Observations that are saved together, as members of one. */
export function ObsGroupControl(props: ControlProps) {
  const [isCollapsed, toggle] = useCollapse(props)
  const refused = useRefused(props.record)
  return (
    <fieldset className={classNames('form-builder-fieldset', props.record.hidden && !refused && 'hidden')}>
      <Legend {...props} isCollapsed={isCollapsed} onToggle={toggle} />
      <AddMore {...props} />
      <Members {...props} isCollapsed={isCollapsed} />
    </fieldset>
  )
}
