import type { ReactNode } from 'react'
import { Icon } from '../../common/ui/Icon'

/** A title that opens and closes what stands below it. */
export const Opener = ({
  isOpen,
  onChange,
  children,
}: {
  isOpen: boolean
  onChange: (isOpen: boolean) => void
  children: ReactNode
}) => (
  <button type="button" className="opener" aria-expanded={isOpen} onClick={() => onChange(!isOpen)}>
    <Icon name={isOpen ? 'fa-caret-down' : 'fa-caret-right'} />
    {children}
  </button>
)
