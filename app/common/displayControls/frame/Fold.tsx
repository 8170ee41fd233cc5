import { type ReactNode, useState } from 'react'
import { FoldButton } from '../../ui/folding'
import { usePrinting } from './printing'

interface FoldProps {
  head: ReactNode
  /** Buttons beside the head, which don't open or close it. */
  actions?: ReactNode
  /** Stands below the head whether it is open or not. */
  below?: ReactNode
  startsOpen?: boolean
  children: ReactNode
}

/** A group that its head opens and closes. What is closed is not drawn; on paper everything is open. */
export function Fold({ head, actions, below, startsOpen = false, children }: FoldProps) {
  const printing = usePrinting()
  const [isOpen, setOpen] = useState(startsOpen)
  return (
    <div className="fold">
      <div className="fold-head">
        <h3>
          {printing ? (
            head
          ) : (
            <FoldButton isOpen={isOpen} onToggle={setOpen}>
              {head}
            </FoldButton>
          )}
        </h3>
        {!printing && actions}
      </div>
      {below}
      {(isOpen || printing) && children}
    </div>
  )
}
