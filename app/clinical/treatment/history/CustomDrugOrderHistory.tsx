import type { ComponentType } from 'react'
import type { SectionConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import { Loaded } from '../../../common/page/load/Loaded'
import { useTranslate } from '../../../common/page/translation'
import { zkConfirmClick } from '../../../common/uiHelper/leaving/confirmations'
import { SignButton, Tags } from '../parts'
import type { CustomDrugOrderHistoryController } from './customDrugOrderHistoryController'
import { DrugOrdersSection, DrugOrdersTable, type RowParts } from './DrugOrdersSection'
import { type OrderProps, RefillButton, ReviseButton, StopButton } from './orderButtons'
import { StopForm } from './StopForm'

type Props = Pick<OrderProps, 'actions'> & { history: CustomDrugOrderHistoryController }

function VoidButton({ order, history }: OrderProps & Props) {
  const question = useTranslate()('REMOVE_DRUG_ORDER_KEY', { drugName: order.getDisplayName() })
  return (
    <SignButton
      label="MEDICATION_REMOVE_KEY"
      icon="fa-trash-o"
      danger
      onClick={zkConfirmClick(() => history.remove(order), question)}
    />
  )
}

/** "edit" is for the lines of an order set: a saved order is revised. */
const BUTTONS: Readonly<Record<string, ComponentType<OrderProps & Props>>> = {
  refill: RefillButton,
  revise: ReviseButton,
  stop: StopButton,
  void: VoidButton,
}

const partsOf = ({ actions: names = [], captureStopReason }: SectionConfig, props: Props): RowParts => ({
  name: line => (
    <span className="drug-name">
      <strong>
        <bdi>{line.getDrugOrderName()}</bdi>
      </strong>
      <Tags line={line} />
    </span>
  ),
  buttons: order =>
    names.map(name => {
      const Action = BUTTONS[name]
      return Action && <Action key={name} order={order} {...props} />
    }),
  below: order =>
    order.isMarkedForDiscontinue && (
      <StopForm order={order} actions={props.actions} asksForReason={captureStopReason} />
    ),
})

export const CustomDrugOrderHistory = (props: Props) =>
  props.history.sections.map(({ name, config, orders }) => (
    <DrugOrdersSection key={name} config={config}>
      <Loaded load={orders} empty="NO_DRUG_DETAILS_MESSAGE">
        {lines => <DrugOrdersTable config={config} lines={lines} parts={partsOf(config, props)} />}
      </Loaded>
    </DrugOrdersSection>
  ))
