import { createContext, type ReactNode } from 'react'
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

/** A dialog with room for whole controls. */
export function ControlDialog(properties: ControlDialogProps) {
  const translate = useTranslate()
  return (
    <CloseDialogContext value={properties.onClose}>
      <Dialog {...properties} className="control-dialog" closeLabel={translate('DIALOG_CLOSE_KEY')} />
    </CloseDialogContext>
  )
}
