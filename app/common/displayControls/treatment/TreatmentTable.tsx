import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { marksOf } from '../../domain/orders/drugs/orderAttributes'
import { whyStopped } from '../../domain/orders/drugs/stopReason'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { Line } from '../frame/Line'
import { NotSentYet, Sign } from '../frame/marks'
import { Signature } from '../frame/Signature'
import type { Treatment } from './mergeContinuousTreatments'
import type { TreatmentSection, TreatmentSettings } from './treatmentController'

export const Struck = ({ when, children }: { when: boolean; children: ReactNode }) => (
  <bdi>{when ? <s>{children}</s> : children}</bdi>
)

/** Whether the drug is taken now, or will be. */
export const TakenMark = observer(({ orders }: { orders: readonly DrugOrderViewModel[] }) => {
  const translate = useTranslate()
  if (orders[0]?.isScheduled()) return <span className="tag">{translate('DRUG_IS_SCHEDULED_KEY')}</span>
  return orders.some(order => order.isActive()) && <span className="tag good">{translate('DRUG_IS_ACTIVE_KEY')}</span>
})

const Attributes = ({ order }: { order: DrugOrderViewModel }) =>
  marksOf(order).map(name => (
    <span key={name} className="tag attribute">
      <Sign label={name}>{name.charAt(0)}</Sign>
    </span>
  ))

interface RowProps {
  treatment: Treatment
  params: TreatmentSettings
}

const TreatmentTableRow = observer(({ treatment: { first, orders }, params }: RowProps) => {
  const translate = useTranslate()
  const isStopped = first.isDiscontinuedOrStopped()
  const dosage =
    params.showRoute === true ? first.getDescriptionWithoutDuration() : first.getDescriptionWithoutRouteAndDuration()
  return (
    <Line
      cells={2}
      className={isStopped ? 'discontinued' : undefined}
      note={first.additionalInstructions}
      signature={params.showProvider && <Signature of={first} date={first.effectiveStartDate} />}
      offersDetails={params.showDetailsButton === true}
      printsSignature
    >
      <td className="line-name">
        <strong>
          <Struck when={isStopped}>{first.getDrugOrderName(params.showDrugForm === true)}</Struck>
        </strong>{' '}
        <Attributes order={first} /> <TakenMark orders={orders} />{' '}
        {orders.some(order => order.isNotSent) && <NotSentYet />}
        <div className="soft">
          <Struck when={isStopped}>{dosage}</Struck> {first.getSpanDetails()}{' '}
          {isStopped && (
            <span className="tag bad">
              {translate('Stopped on')} {DateUtil.formatDateWithoutTime(first.lastStopDate)}
            </span>
          )}{' '}
          {isStopped && <bdi>{whyStopped(orders.at(-1) ?? first, translate)}</bdi>}
        </div>
      </td>
      <td className="r num soft">{DateUtil.formatDateWithoutTime(first.effectiveStartDate)}</td>
    </Line>
  )
})

/** Drug orders visit by visit. */
export function TreatmentTable({
  drugOrderSections,
  params,
}: {
  drugOrderSections: readonly TreatmentSection[]
  params: TreatmentSettings
}) {
  const translate = useTranslate()
  const headingOf = ({ visit }: TreatmentSection) =>
    visit
      ? `${translate('VISIT_ON_TRANSLATION_KEY')} ${DateUtil.formatDateWithoutTime(visit.startDateTime) ?? ''}`
      : translate('OTHER_ACTIVE_DRUGS_KEY')
  return drugOrderSections.map(section => (
    <div key={section.treatments[0]?.first.key} className="group treatments">
      <h3>{headingOf(section)}</h3>
      <table className="lines">
        {section.treatments.map(treatment => (
          <TreatmentTableRow key={treatment.first.key} treatment={treatment} params={params} />
        ))}
      </table>
    </div>
  ))
}
