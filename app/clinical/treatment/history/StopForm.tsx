import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { nameOfReason } from '../../../common/domain/orders/drugs/stopReason'
import { useTranslate } from '../../../common/page/translation'
import { Field } from '../../../common/ui/Field'
import { Input, Select } from '../../../common/ui/inputs'
import { dateConverter } from '../../../common/uiHelper/pickers/dateConverter'
import { dayOf } from '../parts'
import type { OrderProps } from './orderButtons'

const Reason = observer(({ order, actions }: OrderProps) => {
  const translate = useTranslate()
  const reasons = actions.tab.config.stoppedOrderReasonConcepts ?? []
  const [reason, notes] = [
    translate('MEDICATION_RECENT_TAB_STOP_REASON'),
    translate('MEDICATION_RECENT_TAB_STOP_NOTES'),
  ]
  return (
    <>
      <Field label={reason}>
        <Select
          empty={reason}
          options={reasons.map(one => ({ value: one.uuid, label: one.display ?? nameOfReason(one) ?? '' }))}
          value={order.orderReasonConcept?.uuid ?? null}
          onChange={uuid => void actions.setStopReason(order, reasons.find(one => one.uuid === uuid) ?? null)}
        />
      </Field>
      <Field label={notes}>
        <Input
          placeholder={notes}
          disabled={!order.orderReasonNotesEnabled}
          maxLength={255}
          value={order.orderReasonText}
          onChange={text => actions.setStopNotes(order, text)}
        />
      </Field>
    </>
  )
})

const StopFields = observer(({ order, actions, asksForReason }: OrderProps & { asksForReason?: boolean }) => {
  const translate = useTranslate()
  const [typed, setTyped] = useState('')
  const { min, max } = actions.stopDays(order)
  const error = !order.dateStopped && translate('MEDICATION_STOP_BETWEEN_KEY', { start: dayOf(min), stop: dayOf(max) })
  const hint =
    actions.mayHaveStoppedEarlier(order) &&
    translate('MEDICATION_EARLIER_STOP_KEY', { field: translate('CONTEXT_DAY_KEY') })
  const change = (day: string) => {
    setTyped(day)
    actions.setStopDay(order, day)
  }
  return (
    <div className="entry-row stop-form">
      <Field label={translate('MEDICATION_STOP_DATE_KEY')} required error={error} hint={hint}>
        <Input
          type="date"
          {...{ max, min }}
          className={error ? 'illegalValue' : undefined}
          value={dateConverter.toField(order.dateStopped) || typed}
          onChange={change}
        />
      </Field>
      {asksForReason && <Reason order={order} actions={actions} />}
    </div>
  )
})

/** When, and why, a marked order is to be stopped. What goes with another order has nothing of its own to say. */
export const StopForm = (props: OrderProps & { asksForReason?: boolean }) =>
  props.order.isMarkedForDiscontinue && !props.order.stoppedWith && <StopFields {...props} />
