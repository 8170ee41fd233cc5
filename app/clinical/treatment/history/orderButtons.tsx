import { observer } from 'mobx-react-lite'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { singlePress } from '../../../common/ui/singlePress'
import { SignButton } from '../parts'
import type { SavedOrderActions } from './savedOrderActions'

export interface OrderProps {
  order: Line
  actions: SavedOrderActions
}

export const ReviseButton = observer(({ order, actions }: OrderProps) => (
  <SignButton
    label="MEDICATION_REVISE_KEY"
    icon="fa-pencil"
    disabled={!actions.canRevise(order)}
    onClick={singlePress(() => actions.revise(order))}
  />
))

export const StopButton = observer(({ order, actions }: OrderProps) => {
  const translate = useTranslate()
  const isMarked = order.isMarkedForDiscontinue
  return (
    <Button
      kind="quiet"
      danger={!isMarked}
      disabled={!isMarked && !actions.canStop(order)}
      onClick={singlePress(() => void (isMarked ? actions.undoDiscontinue(order) : actions.discontinue(order)))}
    >
      {translate(isMarked ? 'MEDICATION_UNDO_KEY' : 'MEDICATION_STOP_KEY')}
    </Button>
  )
})

export const RefillButton = observer(({ order, actions }: OrderProps) => (
  <Button kind="quiet" disabled={!actions.canRefill(order)} onClick={singlePress(() => actions.refill(order))}>
    {useTranslate()('MEDICATION_REFILL_KEY')}
  </Button>
))
