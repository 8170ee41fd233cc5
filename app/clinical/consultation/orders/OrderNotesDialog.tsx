import { observer } from 'mobx-react-lite'
import { useRef } from 'react'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { Dialog } from '../../../common/ui/Dialog'
import { TextArea } from '../../../common/ui/inputs'
import { useFocusOn } from '../../../common/uiHelper/forms/focus'
import type { OrderController } from './orderController'

export const OrderNotesDialog = observer(({ controller }: { controller: OrderController }) => {
  const translate = useTranslate()
  const field = useRef<HTMLTextAreaElement>(null)
  const { notes } = controller
  useFocusOn(field, notes)
  if (!notes) return null
  const isSaved = Boolean(notes.order.uuid)
  const title = translate('CLINICAL_ORDER_ENTER_NOTES_KEY', { name: notes.order.name })
  const actions = (
    <>
      {controller.isPrintShown(isSaved) && (
        <Button icon="fa-print" onClick={() => controller.appendPrintNotes()}>
          {translate('CLINICAL_ORDER_RADIOLOGY_NEED_PRINT_BUTTON')}
        </Button>
      )}
      <Button kind="main" onClick={() => controller.keepNotes()}>
        {translate('MESSAGE_DIALOG_OPTION_OKAY')}
      </Button>
    </>
  )
  return (
    <Dialog
      title={title}
      actions={!isSaved && actions}
      closeLabel={translate('DIALOG_CLOSE_KEY')}
      onClose={() => controller.closePopup()}
    >
      <TextArea
        ref={field}
        rows={4}
        aria-label={title}
        disabled={isSaved}
        value={notes.text}
        onChange={text => {
          notes.text = text
        }}
      />
      {isSaved && <p className="soft">{translate('CLINICAL_ORDER_NOTES_FIXED_KEY')}</p>}
    </Dialog>
  )
})
