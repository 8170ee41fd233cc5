import { useState } from 'react'
import { classNames } from '../../../../../../common/ui/classNames'
import { Icon } from '../../../../../../common/ui/Icon'
import { singlePress } from '../../../../../../common/ui/singlePress'
import { holdPagesOwn } from '../../../registry'
import { ControlRows } from '../../ControlRows'
import type { ControlProps } from '../../controlProps'
import { useForm } from '../../formContext'
import { useRefused } from '../../useRefused'

/**
 * The person's own toggles last until the form says anew how its sections have to stand. What the person adds starts
 * open.
 */
export function useCollapse({ collapse, record }: ControlProps): [isCollapsed: boolean, toggle: () => void] {
  const [isCollapsed, setCollapsed] = useState(!record.added && collapse?.collapsed === true)
  const [followed, setFollowed] = useState(collapse)
  if (collapse && collapse !== followed) {
    setFollowed(collapse)
    setCollapsed(collapse.collapsed)
  }
  const refused = useRefused(record)
  const [openedFor, setOpenedFor] = useState<object>()
  if (refused !== openedFor) {
    setOpenedFor(refused)
    if (refused) setCollapsed(false)
  }
  return [isCollapsed, () => setCollapsed(!isCollapsed)]
}

interface CollapsibleProps extends ControlProps {
  isCollapsed: boolean
}

export function Legend({
  metadata: { label },
  enabled,
  isCollapsed,
  onToggle,
}: CollapsibleProps & { onToggle: () => void }) {
  const { translate } = useForm()
  return (
    <legend className={classNames('form-builder-toggle', !isCollapsed && 'active', !enabled && 'disabled')}>
      <button type="button" aria-expanded={!isCollapsed} onClick={singlePress(onToggle)}>
        <Icon name="fa-caret-down" />
        <Icon name="fa-caret-right" />
        <strong>{label && translate(label)}</strong>
      </button>
    </legend>
  )
}

/** Not drawn before they are wanted or have something to tell; from then on they stay, with their own toggles. */
export function Members({ metadata, record, enabled, collapse, isCollapsed }: CollapsibleProps) {
  const [wereShown, setShown] = useState(!isCollapsed || holdPagesOwn(metadata.controls))
  if (!isCollapsed && !wereShown) setShown(true)
  return (
    <div
      className={classNames(
        'obsGroup-controls',
        isCollapsed ? 'closing-group-controls' : 'active-group-controls',
        !enabled && 'disabled',
      )}
    >
      {wereShown && (
        <ControlRows controls={metadata.controls} records={record.children} enabled={enabled} collapse={collapse} />
      )}
    </div>
  )
}
