import { observer } from 'mobx-react-lite'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { singlePress } from '../../../common/ui/singlePress'
import { SignButton } from '../parts'
import { type Change, objectionTo } from './objections'
import type { SavedOrderActions } from './savedOrderActions'

export interface OrderProps {
  order: Line
  actions: SavedOrderActions
}

/** What keeps a button from working, and says why. */
function useObjection(change: Change, { order, actions }: OrderProps) {
  const translate = useTranslate()
  const objection = objectionTo(change, order, actions.tab)
  return { disabled: Boolean(objection), ...(objection && { title: translate(objection) }) }
}

export const ReviseButton = observer(({ order, actions }: OrderProps) => (
  <SignButton
    label="MEDICATION_REVISE_KEY"
    icon="fa-pencil"
    {...useObjection('revise', { order, actions })}
    onClick={singlePress(() => actions.revise(order))}
  />
))

export const StopButton = observer(({ order, actions }: OrderProps) => {
  const translate = useTranslate()
  const isMarked = order.isMarkedForDiscontinue
  const objection = useObjection('stop', { order, actions })
  return (
    <Button
      kind="quiet"
      danger={!isMarked}
      {...(!isMarked && objection)}
      onClick={singlePress(() => void (isMarked ? actions.undoDiscontinue(order) : actions.discontinue(order)))}
    >
      {translate(isMarked ? 'MEDICATION_UNDO_KEY' : 'MEDICATION_STOP_KEY')}
    </Button>
  )
})

export const RefillButton = observer(({ order, actions }: OrderProps) => (
  <Button
    kind="quiet"
    {...useObjection('refill', { order, actions })}
    onClick={singlePress(() => actions.refill(order))}
  >
    {useTranslate()('MEDICATION_REFILL_KEY')}
  </Button>
))
