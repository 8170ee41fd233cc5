import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { Loaded, NotShown } from '../../../common/page/load/Loaded'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { isHalfTyped } from '../../../common/ui/DateField'
import { Dialog } from '../../../common/ui/Dialog'
import { Field } from '../../../common/ui/Field'
import { FoldButton, FoldingCard } from '../../../common/ui/folding'
import { Input } from '../../../common/ui/inputs'
import { singlePress } from '../../../common/ui/singlePress'
import { dateConverter } from '../../../common/uiHelper/pickers/dateConverter'
import { dayOf } from '../parts'
import type { OrderSetsController } from './orderSetsController'

interface Props {
  orderSets: OrderSetsController
}

function Block({ name, description, children }: { name?: string; description?: string | null; children: ReactNode }) {
  const [isOpen, setOpen] = useState(true)
  return (
    <li className="line order-set">
      <div className="grow">
        <FoldButton isOpen={isOpen} onToggle={setOpen}>
          {name}
        </FoldButton>
        {isOpen && description && <p className="soft small">{description}</p>}
      </div>
      {children}
    </li>
  )
}

const Found = observer(({ orderSets }: Props) => {
  const translate = useTranslate()
  const { search } = orderSets
  const added = orderSets.tab.bucket.newOrderSet
  const remove = (
    // It takes the place of "Add".
    <Button danger onClick={singlePress(() => orderSets.removeOrderSet())}>
      {translate('MEDICATION_REMOVE_KEY')}
    </Button>
  )
  if (!search)
    return (
      added.uuid && (
        <ul>
          <Block name={added.name}>{remove}</Block>
        </ul>
      )
    )
  return (
    <Loaded load={search} empty="MEDICATION_NO_ORDER_SET_KEY" needsServer="MEDICATION_ORDER_SETS_NEED_SERVER_KEY">
      {found => (
        <ul>
          {found.map(set => (
            <Block key={set.uuid} name={set.name} description={set.description}>
              {set.uuid === added.uuid ? (
                remove
              ) : (
                <Button
                  disabled={orderSets.isLocked || orderSets.isDateHalfTyped}
                  onClick={() => void orderSets.addOrderSet(set)}
                >
                  {translate('MEDICATION_ADD_KEY')}
                </Button>
              )}
            </Block>
          ))}
        </ul>
      )}
    </Loaded>
  )
})

const Conflicts = observer(({ orderSets }: Props) => {
  const translate = useTranslate()
  if (!orderSets.conflicts.length) return null
  return (
    <Dialog
      title={translate('MEDICATION_ORDER_SET_CONFLICT_KEY')}
      onClose={() => orderSets.closeDialog()}
      closeLabel={translate('DIALOG_CLOSE_KEY')}
    >
      <ol className="order-set-conflicts">
        {orderSets.conflicts.map(order => {
          const [start, stop] = [dayOf(order.effectiveStartDate), dayOf(order.effectiveStopDate)]
          return (
            <li key={order.key}>
              <strong>
                <bdi>{order.getDisplayName()}</bdi>
              </strong>{' '}
              {translate(stop ? 'MEDICATION_FROM_TO_KEY' : 'MEDICATION_FROM_KEY', { start, stop })}
            </li>
          )
        })}
      </ol>
    </Dialog>
  )
})

export const OrderSets = observer(({ orderSets }: Props) => {
  const translate = useTranslate()
  const { failure, isLocked, isOpen } = orderSets
  const { date, searchQuery } = orderSets.tab.bucket.newOrderSet
  return (
    <>
      <FoldingCard
        flush
        title={translate('MEDICATION_ADD_ORDERSET_FORM_TITLE')}
        isOpen={isOpen}
        onToggle={() => orderSets.toggle()}
      >
        <div className="in stack">
          <div className="entry-row">
            <Field label={translate('MEDICATION_SEARCH_KEY')}>
              <Input
                type="search"
                autoComplete="off"
                disabled={isLocked}
                value={searchQuery}
                onChange={text => orderSets.type(text)}
              />
            </Field>
            <Field
              label={translate('MEDICATION_LABEL_START_DATE')}
              error={orderSets.isDateHalfTyped && translate('OBS_INCOMPLETE_DATE_KEY')}
            >
              <Input
                type="date"
                disabled={isLocked}
                value={dateConverter.toField(date)}
                onChange={(day, input) => orderSets.startOn(dateConverter.toModel(day), isHalfTyped(input))}
              />
            </Field>
          </div>
          {failure && (
            <NotShown
              state={failure}
              failed="MEDICATION_ORDER_SET_FAILED_KEY"
              needsServer="MEDICATION_ORDER_SETS_NEED_SERVER_KEY"
            />
          )}
          <Found orderSets={orderSets} />
        </div>
      </FoldingCard>
      <Conflicts orderSets={orderSets} />
    </>
  )
})
