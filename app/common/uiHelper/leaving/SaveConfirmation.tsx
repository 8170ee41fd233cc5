import { useTranslate } from '../../page/translation'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'

interface SaveConfirmationProps {
  /** Without it saving is not offered. */
  onSave?: () => void
  onDontSave: () => void
  onCancel: () => void
}

/** Asks before a screen with unsaved entries is left. The first button, which has the focus, loses nothing. */
export function SaveConfirmation({ onSave, onDontSave, onCancel }: SaveConfirmationProps) {
  const translate = useTranslate()
  const actions = (
    <>
      <Button onClick={onCancel}>{translate('SAVE_CONFIRMATION_OPTION_CANCEL_KEY')}</Button>
      <Button danger onClick={onDontSave}>
        {translate('SAVE_CONFIRMATION_OPTION_DONT_SAVE_KEY')}
      </Button>
      {onSave && (
        <Button kind="main" onClick={onSave}>
          {translate('SAVE_CONFIRMATION_OPTION_SAVE_KEY')}
        </Button>
      )}
    </>
  )
  return (
    <Dialog onClose={onCancel} actions={actions}>
      <p>{translate('SAVE_CONFIRMATION_DIALOG_MESSAGE_KEY')}</p>
    </Dialog>
  )
}
