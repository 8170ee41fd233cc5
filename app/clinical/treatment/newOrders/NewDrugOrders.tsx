import { observer } from 'mobx-react-lite'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { useTranslate } from '../../../common/page/translation'
import { Button } from '../../../common/ui/Button'
import { classNames } from '../../../common/ui/classNames'
import { Field } from '../../../common/ui/Field'
import { Check, NumberInput, Select } from '../../../common/ui/inputs'
import { Card } from '../../../common/ui/page'
import { singlePress } from '../../../common/ui/singlePress'
import { zkConfirmClick } from '../../../common/uiHelper/leaving/confirmations'
import type { AddTreatmentController } from '../entry/addTreatmentController'
import { ENTRY_RULES } from '../entry/entryRules'
import { dayOf, LineText, Notes, NotesButton, SignButton } from '../parts'
import { lacksQuantity } from '../saveTreatment'
import type { NewDrugOrdersController } from './newDrugOrdersController'

interface Props {
  list: NewDrugOrdersController
  entry: AddTreatmentController
}

const BulkDuration = observer(({ list }: Pick<Props, 'list'>) => {
  const translate = useTranslate()
  const { treatments } = list
  const duration = translate('MEDICATION_LABEL_DURATION')
  const { min, max } = ENTRY_RULES.duration
  const submit = (event: FormEvent) => {
    event.preventDefault()
    list.bulkDurationChangeDone()
  }
  return (
    <form className="line bulk-duration" onSubmit={submit}>
      <Check checked={treatments.every(line => list.isSelected(line))} onChange={all => list.select(treatments, all)}>
        {translate('MEDICATION_SELECT_ALL_KEY')}
      </Check>
      <div className="parts">
        <SignButton
          label="MEDICATION_SHORTER_KEY"
          kind={undefined}
          icon="fa-minus"
          onClick={() => list.updateDuration(-1)}
        />
        <NumberInput
          autoFocus
          aria-label={duration}
          placeholder={duration}
          inputMode="numeric"
          {...{ min, max }}
          step={1}
          value={list.bulkDuration}
          onChange={value => list.setBulk({ bulkDuration: value })}
        />
        <SignButton
          label="MEDICATION_LONGER_KEY"
          kind={undefined}
          icon="fa-plus"
          onClick={() => list.updateDuration(1)}
        />
        <Select
          aria-label={translate('MEDICATION_LABEL_UNITS')}
          className="narrow"
          options={list.tab.config.durationUnits.map(({ name }) => ({ value: name, label: name }))}
          value={list.bulkDurationUnit}
          onChange={name => list.setBulk({ bulkDurationUnit: name ?? undefined })}
        />
      </div>
      <div className="parts">
        <Button type="submit" kind="main">
          {translate('MEDICATION_UPDATE_KEY')}
        </Button>
        <Button onClick={singlePress(() => list.bulkChangeDuration())}>{translate('MEDICATION_CANCEL_KEY')}</Button>
      </div>
    </form>
  )
})

/** What a refill takes over from an order that has none. */
const Quantity = observer(({ line }: { line: Line }) => {
  const translate = useTranslate()
  const error = lacksQuantity(line) ? translate('MEDICATION_REQUIRED_KEY') : undefined
  return (
    <Field label={translate('MEDICATION_LABEL_TOTAL_QUANTITY')} required error={error}>
      <NumberInput
        className="narrow"
        inputMode="decimal"
        value={line.quantity || null}
        onChange={typed => {
          line.quantity = Number(typed) || 0
          line.setQuantityEnteredManually()
        }}
      />
    </Field>
  )
})

const NewLine = observer(({ line, refusal, list, entry }: Props & { line: Line; refusal?: string }) => {
  const translate = useTranslate()
  const [showsNotes, setShowsNotes] = useState(false)
  const isBulk = list.showBulkChangeToggle
  const remove = zkConfirmClick(() => list.remove(line), translate('REMOVE_CONFIRMATION_KEY'))
  const place = useRef<HTMLLIElement>(null)
  useEffect(
    () => void (line === list.tab.lastRefill && place.current?.scrollIntoView({ block: 'nearest' })),
    [line, list],
  )
  return (
    <li ref={place} className={classNames('drug-line', line.isBeingEdited && 'edited')}>
      {isBulk && (
        <Check checked={list.isSelected(line)} onChange={isSelected => list.select([line], isSelected)}>
          <span className="unseen">{line.getDisplayName()}</span>
        </Check>
      )}
      <LineText line={line} refusal={refusal}>
        {translate('MEDICATION_FROM_KEY', { start: dayOf(line.effectiveStartDate) })}
      </LineText>
      {line.isQuantityAsked && <Quantity line={line} />}
      <div className="drug-buttons">
        <SignButton label="MEDICATION_EDIT_KEY" icon="fa-pencil" disabled={isBulk} onClick={() => entry.edit(line)} />
        <SignButton label="MEDICATION_REMOVE_KEY" icon="fa-trash-o" danger disabled={isBulk} onClick={remove} />
        <NotesButton line={line} isOpen={showsNotes} onToggle={setShowsNotes} disabled={isBulk} />
      </div>
      {showsNotes && <Notes line={line} />}
    </li>
  )
})

export const NewDrugOrders = observer(({ list, entry }: Props) => {
  const translate = useTranslate()
  if (!list.treatments.length) return null
  const change = list.tab.config.showBulkChangeDuration() && !list.showBulkChangeToggle && (
    <Button kind="quiet" onClick={singlePress(() => list.bulkChangeDuration())}>
      {translate('MEDICATION_CHANGE_DURATION_BUTTON')}
    </Button>
  )
  return (
    <Card id="new-drug-orders" title={translate('MEDICATION_NEW_PRESCRIPTION_KEY')} actions={change} flush>
      {list.showBulkChangeToggle && <BulkDuration list={list} />}
      <ul>
        {list.treatments.map(line => (
          <NewLine key={line.key} {...{ entry, line, list }} refusal={list.refused.get(line)} />
        ))}
      </ul>
    </Card>
  )
})
