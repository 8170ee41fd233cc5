import { observer } from 'mobx-react-lite'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Busy } from '../../ui/Icon'
import { singlePress } from '../../ui/singlePress'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { usePrinting } from '../frame/printing'
import { useTitle } from '../frame/titles'
import type { FulfilledOrder } from './orderService'
import { orderedConcepts } from './ordersController'
import { labelOf, PacsController } from './pacsController'

interface ImageProps {
  order: FulfilledOrder
  controller: PacsController
}

const ImageLink = observer(({ order, controller }: ImageProps) => {
  const translate = useTranslate()
  const address = controller.links.get(order)
  return (
    <>
      <button
        type="button"
        className="link"
        aria-busy={controller.sought === order}
        onClick={singlePress(() => void controller.openImage(order))}
      >
        {labelOf(order)}
      </button>{' '}
      {controller.sought === order && <Busy />}
      {address && (
        <a href={address} target="_blank" rel="noopener">
          {translate('OPEN_IMAGE_KEY')}
        </a>
      )}
    </>
  )
})

const ImageLine = ({ order, controller }: ImageProps) => (
  <Line cells={2}>
    <td>{usePrinting() ? labelOf(order) : <ImageLink order={order} controller={controller} />}</td>
    <td className="r soft">
      {order.provider} · <span className="num">{DateUtil.formatDateWithTime(order.orderDate)}</span>
    </td>
  </Line>
)

/** The orders of one type, each leading to its image in the picture archive. */
export const PacsOrders = widget(
  PacsController,
  observer(({ controller }: { controller: PacsController }) => {
    const { section, orderType, visitUuid, config } = controller.inputs
    const empty = useTranslate()('DISPLAY_CONTROL_ERROR_MESSAGE_KEY', { displayControl: orderType })
    return (
      <ControlFrame
        title={useTitle(section)}
        load={controller.orders}
        concepts={orderedConcepts(controller.inputs, () => controller.orders.value)}
        fromServer={controller.inputs.patient.uuid}
        empty={empty}
        latestVisits={visitUuid ? undefined : config?.numberOfVisits}
      >
        {orders => (
          <table className="lines">
            {orders.map(order => (
              <ImageLine key={order.orderNumber} order={order} controller={controller} />
            ))}
          </table>
        )}
      </ControlFrame>
    )
  }),
)
