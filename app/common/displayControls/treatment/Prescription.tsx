import { observer } from 'mobx-react-lite'
import type { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { NotShown } from '../../page/load/Loaded'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { DateUtil } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { NotSentYet } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { useProviderName } from '../frame/Signature'
import { PrescriptionController } from './prescriptionController'
import { Struck } from './TreatmentTable'

const COLUMNS = [
  'PRESCRIPTION_NUMBER_KEY',
  'PRESCRIPTION_DRUG_KEY',
  'PRESCRIPTION_DOSAGE_KEY',
  'PRESCRIPTION_QUANTITY_KEY',
  'PRESCRIPTION_START_KEY',
]

const Particulars = observer(({ controller }: { controller: PrescriptionController }) => {
  const translate = useTranslate()
  const { name, gender, identifier, address } = controller.inputs.patient
  const particulars = [
    ['PRESCRIPTION_NAME_KEY', name],
    ['PRESCRIPTION_AGE_AND_SEX_KEY', `${controller.age} / ${gender ?? ''}`],
    ['PRESCRIPTION_REGISTRATION_KEY', identifier],
    ['PRESCRIPTION_VILLAGE_KEY', address?.cityVillage],
    ['PRESCRIPTION_POST_OFFICE_KEY', address?.address2],
    ['PRESCRIPTION_DISTRICT_KEY', address?.countyDistrict],
    ['PRESCRIPTION_VISIT_DATE_KEY', DateUtil.formatDateWithoutTime(controller.visitDate)],
  ] as const
  return (
    <ul className="particulars">
      {particulars.map(([label, value]) => (
        <li key={label}>
          <span className="soft">{translate(label)}</span>{' '}
          <strong>
            <bdi>{String(value ?? '')}</bdi>
          </strong>
        </li>
      ))}
    </ul>
  )
})

function PrescribedDrug({ order, number }: { order: DrugOrderViewModel; number: number }) {
  const translate = useTranslate()
  const printing = usePrinting()
  const isStopped = order.isDiscontinuedOrStopped()
  const { additionalInstructions: notes, effectiveStopDate: stop } = order
  return (
    <Line cells={COLUMNS.length} note={notes && translate('PRESCRIPTION_NOTES_KEY', { notes: isolated(notes) })}>
      <td>{number}.</td>
      <th scope="row">
        <Struck when={isStopped}>{order.getDisplayName()}</Struck> {order.isNotSent && !printing && <NotSentYet />}
      </th>
      <td>
        {order.getDescription() || ' - '}{' '}
        {isStopped && (
          <span className="tag bad">
            {translate('PRESCRIPTION_STOPPED_KEY', { stop: DateUtil.formatDateWithoutTime(stop) })}
          </span>
        )}
      </td>
      <td className="num">{order.getQuantityWithUnit()}</td>
      <td className="num">{DateUtil.formatDateWithoutTime(order.effectiveStartDate)}</td>
    </Line>
  )
}

function Treatment({ orders }: { orders: readonly DrugOrderViewModel[] }) {
  const translate = useTranslate()
  const provider = useProviderName(orders.at(-1)?.provider)
  return (
    <div className="group">
      {/* The patient's particulars above it have no heading. */}
      <h3 aria-level={2}>{translate('PRESCRIPTION_TREATMENT_KEY')}</h3>
      <div className="scroll">
        <table className="lines">
          <thead>
            <tr>
              {COLUMNS.map(column => (
                <th key={column} scope="col" className="num">
                  {translate(column)}
                </th>
              ))}
            </tr>
          </thead>
          {orders.map((order, place) => (
            <PrescribedDrug key={order.key} order={order} number={place + 1} />
          ))}
        </table>
      </div>
      {provider && <p className="sentence signed">( {provider} )</p>}
    </div>
  )
}

/** On paper the room stays free, to be written on. */
const NoDrugs = () => !usePrinting() && <NotShown state="empty" empty="NO_DRUGS_IN_LATEST_VISIT_KEY" />

/** The drug orders of one visit, as the patient takes them to the pharmacy. */
export const Prescription = widget(PrescriptionController, ({ controller }) => (
  <ControlFrame load={controller.orders} above={<Particulars controller={controller} />}>
    {orders => (orders.length > 0 ? <Treatment orders={orders} /> : <NoDrugs />)}
  </ControlFrame>
))
