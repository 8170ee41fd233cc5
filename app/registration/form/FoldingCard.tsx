import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { Icon } from '../../common/ui/Icon'

interface FoldingCardProps {
  title: string
  accessKey?: string
  isOpen: boolean | undefined
  onToggle: (isOpen: boolean) => void
  children: ReactNode
}

/** Its fields stay in the form while it is closed. It opens for a wrong one, in time for the browser to lead there. */
export function FoldingCard({ title, accessKey, isOpen = false, onToggle, children }: FoldingCardProps) {
  return (
    <section className="card folding">
      <h2>
        <button type="button" accessKey={accessKey} aria-expanded={isOpen} onClick={() => onToggle(!isOpen)}>
          <Icon name={isOpen ? 'fa-chevron-down' : 'fa-chevron-right'} className="fa-fw" />
          {title}
        </button>
      </h2>
      <div className="in stack" hidden={!isOpen} onInvalidCapture={() => flushSync(() => onToggle(true))}>
        {children}
      </div>
    </section>
  )
}
