import { type MouseEvent, type ReactNode, type SyntheticEvent, useId, useLayoutEffect, useRef } from 'react'
import { Button } from './Button'
import { closingPress, singlePress } from './singlePress'

interface DialogProps {
  /** Without one, the dialog is named by its text. */
  title?: ReactNode
  children: ReactNode
  /** The buttons that end it. */
  actions?: ReactNode
  /** Closing by Escape, by the back key or by the close mark. Without it only the actions end the dialog. */
  onClose?: () => void
  /** Names the close mark, which is there only with a name. */
  closeLabel?: string
  /** A press beside it closes it too. Only for one in which nothing is typed. */
  closesOutside?: boolean
  className?: string
}

/** Also when it closes: the browser closes a dialog that refuses twice in a row. */
export function showDialog(dialog: HTMLDialogElement | null) {
  if (dialog?.isConnected && !dialog.open) dialog.showModal()
}

/** What is typed in a dialog is known to its screen only once that has been closed. */
export const isDialogOpen = (): boolean => document.querySelector('dialog[open]') !== null

/** As Escape would close each: one that only its actions end stays. */
export function closeAllDialogs(): void {
  for (const dialog of document.querySelectorAll('dialog[open]')) dialog.dispatchEvent(new Event('cancel'))
}

/** Stands over the page as long as it is drawn. */
export function Dialog({ title, children, actions, onClose, closeLabel, closesOutside, className }: DialogProps) {
  const dialog = useRef<HTMLDialogElement>(null)
  const id = useId()
  // Only a dialog that is closed while it still stands in the page gives the focus back to where it came from.
  useLayoutEffect(() => {
    const element = dialog.current
    showDialog(element)
    return () => element?.close()
  }, [])
  const cancel = (event: SyntheticEvent) => {
    // A dialog above this one, and a file input inside it, send the same event.
    if (event.target !== event.currentTarget) return
    event.preventDefault()
    onClose?.()
  }
  const pressOutside = (press: MouseEvent) => {
    const { clientX, clientY, currentTarget, target } = press
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
    if (target === currentTarget && (clientX < left || clientX > right || clientY < top || clientY > bottom))
      singlePress(onClose)(press)
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same.
    <dialog
      ref={dialog}
      className={className}
      aria-labelledby={title ? `${id}-title` : `${id}-text`}
      aria-describedby={title ? `${id}-text` : undefined}
      onCancel={cancel}
      onClick={closesOutside ? pressOutside : undefined}
      onClose={() => showDialog(dialog.current)}
    >
      {(title || closeLabel) && (
        // biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: outside `main` it would be a second banner.
        <header role="none">
          {title && <h2 id={`${id}-title`}>{title}</h2>}
          <span className="grow" />
          {closeLabel && (
            <Button kind="quiet" icon="fa-times" aria-label={closeLabel} onClick={closingPress(onClose)} />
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
