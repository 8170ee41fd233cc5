import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import type { SectionConfig } from '../../../common/domain/orders/drugs/treatmentConfig'
import { useTranslate } from '../../../common/page/translation'
import { Check } from '../../../common/ui/inputs'
import { Notice } from '../../../common/ui/Notice'
import type { AddTreatmentController } from '../entry/addTreatmentController'
import { DrugOrdersSection, DrugOrdersTable, type RowParts } from '../history/DrugOrdersSection'
import type { NewDrugOrdersController } from '../newOrders/newDrugOrdersController'
import { SignButton, Tags } from '../parts'
import type { OrderSetsController } from './orderSetsController'

const GROUP: SectionConfig = {
  columns: ['drugName', 'dosage', 'frequency', 'route', 'duration', 'startDate', 'instructions'],
  columnHeaders: { frequency: 'MEDICATION_LABEL_FREQUENCY', drugName: 'MEDICATION_DRUG_NAME_TITLE' },
}

interface Props {
  orderSets: OrderSetsController
  list: NewDrugOrdersController
  entry: AddTreatmentController
}

/** The drugs of the order set that has been added. Only those that are ticked are saved. */
export const NewOrderGroup = observer(({ orderSets, list, entry }: Props) => {
  const translate = useTranslate()
  const { newOrderSet, orderSetTreatments } = orderSets.tab.bucket
  const place = useRef<HTMLDivElement>(null)
  const justAdded = orderSets.search && newOrderSet.uuid
  useEffect(() => void (justAdded && place.current?.scrollIntoView({ block: 'nearest' })), [justAdded])
  if (!orderSetTreatments.length) return null
  const parts: RowParts = {
    name: line => (
      <>
        <Check checked={Boolean(line.include)} onChange={isIncluded => orderSets.include(line, isIncluded)}>
          {line.getDisplayName()}
        </Check>
        <Tags line={line} refusal={line.include ? list.refused.get(line) : undefined} />
      </>
    ),
    buttons: line => (
      <SignButton
        label="MEDICATION_EDIT_KEY"
        icon="fa-pencil"
        disabled={!line.include || !line.isActive()}
        onClick={() => entry.edit(line)}
      />
    ),
  }
  return (
    <div ref={place}>
      <DrugOrdersSection config={{ title: newOrderSet.name }}>
        {!orderSetTreatments.every(line => line.include) && (
          <div className="in">
            <Notice kind="wait">{translate('MEDICATION_ONLY_TICKED_KEY')}</Notice>
          </div>
        )}
        <DrugOrdersTable config={GROUP} lines={orderSetTreatments} parts={parts} />
      </DrugOrdersSection>
    </div>
  )
})
