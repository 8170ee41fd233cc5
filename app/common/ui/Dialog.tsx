import { type ReactNode, useEffect, useId, useRef } from 'react'
import { Button } from './Button'

interface DialogProps {
  title?: ReactNode
  children: ReactNode
  /** The buttons that end it. */
  actions?: ReactNode
  /** Closing by Escape, by the back key or by the close mark. Without it only the actions end the dialog. */
  onClose?: () => void
  closeLabel?: string
  className?: string
}

function show(dialog: HTMLDialogElement | null) {
  if (!dialog?.isConnected || dialog.open) return
  if (dialog.showModal) dialog.showModal()
  else dialog.setAttribute('open', '')
}

/** Stands over the page as long as it is drawn. */
export function Dialog({ title, children, actions, onClose, closeLabel, className }: DialogProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const id = useId()
  useEffect(() => {
    const element = dialog.current
    show(element)
    return () => element?.close?.()
  }, [])
  return (
    <dialog
      ref={dialog}
      className={className}
      aria-labelledby={title ? `${id}-title` : undefined}
      aria-describedby={title ? undefined : `${id}-text`}
      onCancel={event => {
        event.preventDefault()
        onClose?.()
      }}
      // The browser closes a dialog that refuses twice in a row.
      onClose={() => show(dialog.current)}
    >
      {(title || closeLabel) && (
        <header>
          <h2 id={`${id}-title`} className="grow">
            {title}
          </h2>
          {closeLabel && (
            <Button kind="quiet" aria-label={closeLabel} onClick={onClose}>
              ×
            </Button>
          )}
        </header>
      )}
      <div className="in stack" id={`${id}-text`}>
        {children}
      </div>
      {actions && <footer>{actions}</footer>}
    </dialog>
  )
}
