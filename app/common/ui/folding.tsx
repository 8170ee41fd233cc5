import type { ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { Icon } from './Icon'
import { singlePress } from './singlePress'

interface FoldButtonProps {
  isOpen: boolean
  /** Is told what has been asked for. */
  onToggle: (isOpen: boolean) => void
  accessKey?: string
  children: ReactNode
}

/** A title that opens and closes what stands below it. */
export const FoldButton = ({ isOpen, onToggle, accessKey, children }: FoldButtonProps) => (
  <button
    type="button"
    className="plain title-button"
    accessKey={accessKey}
    aria-expanded={isOpen}
    onClick={singlePress(() => onToggle(!isOpen))}
  >
    <Icon name={isOpen ? 'fa-caret-down' : 'fa-caret-right'} className="caret" />
    {children}
  </button>
)

interface FoldingCardProps extends Omit<FoldButtonProps, 'isOpen'> {
  title: string
  isOpen: boolean | undefined
  /** The content reaches the edges of the card. */
  flush?: boolean
}

/**
 * What is closed stays in the page, and keeps what was typed in it. It opens for a wrong field, in time for the browser
 * to lead there.
 */
export function FoldingCard({ title, isOpen = false, flush, children, ...button }: FoldingCardProps) {
  const open = () => isOpen || flushSync(() => button.onToggle(true))
  return (
    <section className="card folding" aria-label={title}>
      <h2>
        <FoldButton isOpen={isOpen} {...button}>
          {title}
        </FoldButton>
      </h2>
      <div className={flush ? undefined : 'in stack'} hidden={!isOpen} onInvalidCapture={open}>
        {children}
      </div>
    </section>
  )
}
