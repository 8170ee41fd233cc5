import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import type { TestOrder } from '../../../common/domain/consultation/testOrder'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { singlePress } from '../../../common/ui/singlePress'
import { Toggle } from '../../../common/uiHelper/behaviours/Toggle'
import type { OrderController } from './orderController'

interface OrderProps {
  controller: OrderController
  order: TestOrder
}

const RemoveOrUndo = observer(({ controller, order }: OrderProps) => {
  const translate = useTranslate()
  const { concept, isDiscontinued, name } = order
  const isReplaced = isDiscontinued && controller.isTestIndirectlyPresent(concept)
  return (
    <Button
      kind="quiet"
      className="sign"
      danger={!isDiscontinued}
      icon={isDiscontinued ? 'fa-undo' : 'fa-times'}
      aria-label={translate(isDiscontinued ? 'CLINICAL_ORDER_UNDO_KEY' : 'CLINICAL_REMOVE_KEY', { name })}
      hidden={isReplaced}
      disabled={!isDiscontinued && controller.isRetrospectiveMode()}
      onClick={singlePress(() => controller.handleOrderClick(order))}
    />
  )
})

const SelectedOrder = observer(({ controller, order }: OrderProps) => {
  const translate = useTranslate()
  const { commentToFulfiller, isDiscontinued, isUrgent, name, uuid } = order
  return (
    <li>
      <span className={classNames('grow', isDiscontinued && 'struck')}>{name}</span>
      {controller.isUrgent() && (
        <Toggle
          className="choice"
          title={translate('CLINICAL_ORDER_URGENT_KEY')}
          value={isUrgent}
          disabled={Boolean(uuid)}
          onChange={value => controller.setUrgent(order, value)}
        >
          {translate('CLINICAL_ORDER_URGENT_KEY')}
        </Toggle>
      )}
      <Button
        kind="quiet"
        className={classNames('sign', commentToFulfiller && 'active')}
        icon={commentToFulfiller ? 'fa-comment' : 'fa-comment-o'}
        aria-label={translate('CLINICAL_ORDER_NOTES_KEY', { name })}
        onClick={() => controller.openNotesPopup(order)}
      />
      <RemoveOrUndo controller={controller} order={order} />
    </li>
  )
})

export const SelectedOrders = observer(({ controller }: { controller: OrderController }) => {
  const translate = useTranslate()
  const heading = useId()
  const orders = controller.selectedOrders
  return (
    <section className="picked" aria-labelledby={heading}>
      <h3 id={heading}>{translate('CLINICAL_ORDERS_SELECTED_KEY')}</h3>
      {orders.length === 0 && <p className="soft">{translate('CLINICAL_ORDERS_NONE_SELECTED_KEY')}</p>}
      <ul>
        {orders.map(order => (
          <SelectedOrder key={order.uuid ?? order.concept.uuid} controller={controller} order={order} />
        ))}
      </ul>
    </section>
  )
})
