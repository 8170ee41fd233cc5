import type { ReactNode } from 'react'
import { Icon } from './Icon'
import './styles/loadNote.css'

/** Where a load stands: under way, or at one of its five ends. */
export type LoadState = 'loading' | 'shown' | 'empty' | 'failed' | 'needsServer' | 'notOnDevice'

const ICONS: Partial<Record<LoadState, string>> = {
  failed: 'fa-exclamation-triangle',
  needsServer: 'fa-cloud',
  notOnDevice: 'fa-info-circle',
}

interface LoadNoteProps {
  state: Exclude<LoadState, 'shown'>
  /** A button that asks again. */
  action?: ReactNode
  /** The sentence. */
  children: ReactNode
}

/** Says, in the place of what was to be shown, why it isn't there. */
export function LoadNote({ state, action, children }: LoadNoteProps) {
  const icon = ICONS[state]
  return (
    <div className="load-note" data-state={state} role="status">
      {icon && <Icon name={icon} />}
      <span className="grow">{children}</span>
      {action}
    </div>
  )
}
