import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { whyStopped } from '../../../common/domain/orders/drugs/stopReason'
import { NotShown } from '../../../common/page/load/Loaded'
import { type Translation, useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Icon } from '../../../common/ui/Icon'
import { Tabs } from '../../../common/ui/page'
import { singlePress } from '../../../common/ui/singlePress'
import { dayOf, LineText, Notes, NotesButton } from '../parts'
import type { DrugOrderGroup, DrugOrderHistoryController } from './drugOrderHistoryController'
import { isRefused } from './objections'
import { type OrderProps, RefillButton, ReviseButton, StopButton } from './orderButtons'
import { StopForm } from './StopForm'
import type { SavedOrderActions } from './savedOrderActions'

type Props = Pick<OrderProps, 'actions'> & { history: DrugOrderHistoryController }
type Translate = Translation['translate']

function endOf(order: Line, translate: Translate): string {
  const { dateStopped, effectiveStopDate } = order
  if (!order.isDiscontinuedOrStopped())
    return effectiveStopDate ? translate('MEDICATION_UNTIL_KEY', { stop: dayOf(effectiveStopDate) }) : ''
  return `${translate('MEDICATION_STOPPED_ON_KEY', { stop: dayOf(dateStopped) })} ${whyStopped(order, translate)}`.trim()
}

function datesOf(order: Line, visitStartDate: Date | undefined, translate: Translate): string {
  const start = dayOf(order.effectiveStartDate)
  const key = order.isScheduled() ? 'MEDICATION_FROM_KEY' : 'MEDICATION_STARTED_ON_KEY'
  const started = start && start !== dayOf(visitStartDate) && translate(key, { start })
  return [started, endOf(order, translate)].filter(Boolean).join(' · ')
}

interface MarkProps {
  label: string
  title?: string
  isSet: boolean
  disabled: boolean
  onClick: () => void
}

const Mark = ({ label, title, isSet, onClick, ...attributes }: MarkProps) => (
  <Button
    {...attributes}
    onClick={singlePress(onClick)}
    className={classNames('mark', isSet && 'active')}
    icon={isSet ? 'fa-check' : undefined}
    aria-label={title}
    title={title}
    aria-pressed={isSet}
  >
    {label}
  </Button>
)

function hintOf(order: Line, { tab }: SavedOrderActions): string | undefined {
  if (isRefused(order)) return 'MEDICATION_REFUSED_KEY'
  if (tab.hasRefusedStop(order)) return 'MEDICATION_STOP_REFUSED_KEY'
  return tab.waitsForPush(order) ? 'MEDICATION_WAITS_FOR_PUSH_KEY' : undefined
}

const SavedLine = observer(
  ({ order, actions, history, visitStartDate }: OrderProps & Props & { visitStartDate?: Date }) => {
    const translate = useTranslate()
    const [showsNotes, setShowsNotes] = useState(false)
    const { plan } = actions.tab
    const hint = hintOf(order, actions)
    return (
      <li
        className={classNames('drug-line', order.isBeingEdited && 'edited', order.isMarkedForDiscontinue && 'marked')}
      >
        <LineText line={order}>{datesOf(plan.moved.get(order) ?? order, visitStartDate, translate)}</LineText>
        <div className="drug-buttons">
          {history.orderAttributes.map(({ name }) => (
            <Mark
              key={name}
              label={name.charAt(0)}
              title={name}
              isSet={history.isSet(order, name)}
              disabled={history.shouldBeDisabled(order, name)}
              onClick={() => history.updateOrderAttribute(order, name)}
            />
          ))}
          <ReviseButton order={order} actions={actions} />
          <StopButton order={order} actions={actions} />
          <RefillButton order={order} actions={actions} />
          <NotesButton line={order} isOpen={showsNotes} onToggle={setShowsNotes} />
        </div>
        {hint && <p className="hint">{translate(hint)}</p>}
        {showsNotes && <Notes line={order} />}
        {order.isMarkedForDiscontinue && <StopForm order={order} actions={actions} asksForReason />}
      </li>
    )
  },
)

const GroupButtons = observer(({ history, actions }: Props) => {
  const translate = useTranslate()
  const { refillable } = history
  return (
    <div className="line group-buttons">
      {history.orderAttributes.map(({ name }) => (
        <Mark
          key={name}
          label={translate('MEDICATION_MARK_ALL_KEY', { name })}
          isSet={history.allOrderAttributesOfNameSet(name)}
          disabled={!history.canUpdateAtLeastOneOrderAttributeOfName(name)}
          onClick={() => history.updateAllOrderAttributesByName(name)}
        />
      ))}
      <Button disabled={!refillable.length} onClick={singlePress(() => actions.refillAll(refillable))}>
        {translate('MEDICATION_REFILL_ALL_KEY')}
      </Button>
    </div>
  )
})

function tabOf({ key, visitStartDate, isCurrentVisit }: DrugOrderGroup, translate: Translate) {
  const current = translate('MEDICATION_CURRENT_VISIT_KEY')
  const star = (
    <span role="img" aria-label={current} title={current}>
      <Icon name="fa-star" />
    </span>
  )
  return {
    key,
    label: dayOf(visitStartDate) || translate('MEDICATION_RECENT_TAB'),
    note: isCurrentVisit ? star : undefined,
  }
}

export const DrugOrderHistory = observer(({ history, actions }: Props) => {
  const translate = useTranslate()
  const { group, visits } = history
  const title = translate('MEDICATION_HISTORY_KEY')
  return (
    <section className="card drug-history" aria-label={title}>
      <Tabs
        label={title}
        tabs={history.drugOrderGroups.map(one => tabOf(one, translate))}
        current={group.key}
        onChoose={key => history.select(key)}
      />
      {group.drugOrders.length ? (
        <GroupButtons history={history} actions={actions} />
      ) : (
        <NotShown state="empty" empty="MEDICATION_NO_RECENT_KEY" />
      )}
      <ul>
        {group.drugOrders.map(order => (
          <SavedLine key={order.key} {...{ actions, history, order }} visitStartDate={group.visitStartDate} />
        ))}
      </ul>
      {visits.state !== 'shown' && visits.state !== 'empty' && (
        <NotShown
          state={visits.state}
          onRetry={() => visits.run()}
          failed="MEDICATION_HISTORY_FAILED_KEY"
          needsServer="MEDICATION_HISTORY_NEEDS_SERVER_KEY"
          notOnDevice="MEDICATION_HISTORY_NOT_ON_DEVICE_KEY"
        />
      )}
    </section>
  )
})
