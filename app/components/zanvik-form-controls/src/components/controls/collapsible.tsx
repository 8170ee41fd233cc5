import { useState } from 'react'
import { classNames } from '../../../../../common/ui/classNames'
import { Icon } from '../../../../../common/ui/Icon'
import type { Collapse, ControlProps } from '../../contracts'
import { ControlRows } from '../ControlRows'
import { useForm } from '../formContext'

/** The person's own toggles last until the form says anew how its sections have to stand. */
export function useCollapse(collapse: Collapse | undefined): [isCollapsed: boolean, toggle: () => void] {
  const [isCollapsed, setCollapsed] = useState(collapse?.collapsed ?? false)
  const [followed, setFollowed] = useState(collapse)
  if (collapse && collapse !== followed) {
    setFollowed(collapse)
    setCollapsed(collapse.collapsed)
  }
  return [isCollapsed, () => setCollapsed(!isCollapsed)]
}

interface CollapsibleProps extends Pick<ControlProps, 'record' | 'enabled' | 'collapse'> {
  isCollapsed: boolean
}

export function Legend({ record: { control }, enabled, isCollapsed, onToggle }: CollapsibleProps & { onToggle: () => void }) {
  const { translate } = useForm()
  return (
    <legend className={classNames('form-builder-toggle', !isCollapsed && 'active', !enabled && 'disabled')}>
      <button type="button" aria-expanded={!isCollapsed} onClick={onToggle}>
        <Icon name="fa-caret-down" />
        <Icon name="fa-caret-right" />
        <strong>{control?.label && translate(control.label)}</strong>
      </button>
    </legend>
  )
}

export const Members = ({ record, enabled, collapse, isCollapsed }: CollapsibleProps) => (
  <div className={classNames('obsGroup-controls', isCollapsed ? 'closing-group-controls' : 'active-group-controls', !enabled && 'disabled')}>
    <ControlRows controls={record.control?.controls} records={record.children} enabled={enabled} collapse={collapse} />
  </div>
)
