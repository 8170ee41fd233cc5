import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Fold } from '../frame/Fold'
import { Sign } from '../frame/marks'
import { useAllOf, useTitle } from '../frame/titles'
import { ZanvikObservation } from '../observation/ZanvikObservation'
import type { FulfilledOrder } from './orderService'
import { OrdersController, type OrdersInputs, orderedConcepts } from './ordersController'

function Order({
  order,
  isFirst,
  controller,
}: {
  order: FulfilledOrder
  isFirst: boolean
  controller: OrdersController
}) {
  const translate = useTranslate()
  const { patient, config } = controller.inputs
  const fulfilment = (
    <ZanvikObservation
      patient={patient}
      // These name the orders. A report has a concept of its own.
      config={{ ...config, conceptNames: undefined }}
      observations={order.zanvikObservations ?? []}
      message="ORDER_NOT_FULFILLED_KEY"
    />
  )
  if (!controller.showsHeadings) return <div className="group">{fulfilment}</div>
  const head = (
    <>
      <span className="grow">
        {order.concept.name} {order.hasObservations && <Sign label={translate('ORDER_IS_FULFILLED_KEY')}>✓</Sign>}
      </span>{' '}
      <span className="soft small">
        {order.provider} · {DateUtil.formatDateWithTime(order.orderDate)}
      </span>
    </>
  )
  return (
    <Fold head={head} startsOpen={isFirst}>
      {fulfilment}
    </Fold>
  )
}

/** The orders of one type, each with what was recorded against it. */
export const OrdersControl: ComponentType<OrdersInputs> = widget(
  OrdersController,
  observer(({ controller }: { controller: OrdersController }) => {
    const { section, orderType, isOnDashboard, visitUuid, config } = controller.inputs
    const title = useTitle(section)
    const empty = useTranslate()('DISPLAY_CONTROL_ERROR_MESSAGE_KEY', { displayControl: title || orderType })
    const content = <OrdersControl {...controller.inputs} config={section.expandedViewConfig} isOnDashboard={false} />
    const details = { title: useAllOf(title), content }
    return (
      <ControlFrame
        title={title}
        details={isOnDashboard && section.expandedViewConfig ? details : undefined}
        load={controller.orders}
        concepts={orderedConcepts(controller.inputs, () => controller.orders.value)}
        fromServer={controller.inputs.patient.uuid}
        empty={empty}
        latestVisits={visitUuid ? undefined : config?.numberOfVisits}
      >
        {orders =>
          orders.map((order, place) => (
            <Order key={order.orderNumber} order={order} isFirst={place === 0} controller={controller} />
          ))
        }
      </ControlFrame>
    )
  }),
)
