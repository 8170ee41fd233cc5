import { createContext, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../../page/translation'
import { Dialog } from '../../ui/Dialog'

interface ControlDialogProps {
  title: string
  onClose: () => void
  actions?: ReactNode
  children: ReactNode
}

/** Closes the dialog that a control stands in. */
export const CloseDialogContext = createContext<(() => void) | null>(null)

/** A dialog with room for whole controls. It stands outside the table cell that may open it, and that cell's styles. */
export function ControlDialog(properties: ControlDialogProps) {
  const translate = useTranslate()
  return createPortal(
    <CloseDialogContext value={properties.onClose}>
      <Dialog {...properties} className="control-dialog" closeLabel={translate('DIALOG_CLOSE_KEY')} />
    </CloseDialogContext>,
    document.body,
  )
}
