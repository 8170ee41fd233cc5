import { observer } from 'mobx-react-lite'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { Dialog } from '../../../common/ui/Dialog'
import { Notice } from '../../../common/ui/Notice'
import { closingPress } from '../../../common/ui/singlePress'
import { dayOf } from '../parts'
import type { EntryProps } from './entryFields'

/** Tells which order keeps the entry from being added. */
export const ConflictDialog = observer(({ entry }: EntryProps) => {
  const translate = useTranslate()
  const order = entry.alreadyActiveSimilarOrder
  if (!order) return null
  const [start, stop] = [dayOf(order.effectiveStartDate), dayOf(order.effectiveStopDate)]
  const isStopped = order.isMarkedForDiscontinue
  const ends = stop ? 'MEDICATION_CONFLICT_KEY' : 'MEDICATION_CONFLICT_WITHOUT_END_KEY'
  const close = () => entry.closeDialog()
  const actions =
    stop && !isStopped ? (
      <>
        <Button onClick={closingPress(close)}>{translate('MEDICATION_CANCEL_KEY')}</Button>
        <Button id="modal-refill-button" onClick={() => entry.refillConflictingDrug()}>
          {translate('MEDICATION_REFILL_KEY')}
        </Button>
        <Button
          id="modal-revise-button"
          disabled={!entry.canReviseConflictingDrug}
          onClick={() => entry.reviseConflictingDrug()}
        >
          {translate('MEDICATION_REVISE_KEY')}
        </Button>
      </>
    ) : (
      <Button kind="main" onClick={closingPress(close)}>
        {translate('MEDICATION_OK_KEY')}
      </Button>
    )
  return (
    <Dialog onClose={close} actions={actions}>
      <p>
        <strong>
          <bdi>{order.getDisplayName()}</bdi>
        </strong>{' '}
        {translate(isStopped ? 'MEDICATION_CONFLICT_STOPPED_KEY' : ends, { start, stop })}
      </p>
      {stop && !isStopped && <p>{translate('MEDICATION_CONFLICT_REFILL_KEY', { start: dayOf(entry.refillStart) })}</p>}
      {!stop && !isStopped && <p>{translate('MEDICATION_ADD_AFTER_STOP_KEY')}</p>}
      {entry.tab.waitsForPush(order) && <Notice kind="wait">{translate('MEDICATION_WAITS_FOR_PUSH_KEY')}</Notice>}
    </Dialog>
  )
})
