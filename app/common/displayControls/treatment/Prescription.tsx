import { observer } from 'mobx-react-lite'
import type { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { NotShown } from '../../page/load/Loaded'
import { widget } from '../../page/screen'
import { DateUtil } from '../../util/dates/dateUtil'
import { isolated } from '../../util/text/text'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { NotSentYet } from '../frame/marks'
import { usePrinting } from '../frame/printing'
import { useProviderName } from '../frame/Signature'
import { PrescriptionController } from './prescriptionController'
import { Struck } from './TreatmentTable'

const COLUMNS = ['S. No.', 'Drug Name', 'Dosage Instructions', 'Quantity', 'Start Date']

const Particulars = observer(({ controller }: { controller: PrescriptionController }) => {
  const { name, gender, identifier, address } = controller.inputs.patient
  const particulars = {
    'Name: ': name,
    'Age / Sex: ': `${controller.age} / ${gender ?? ''}`,
    'Registration No. ': identifier,
    'Village / Town: ': address?.cityVillage,
    'P.O. ': address?.address2,
    'District: ': address?.countyDistrict,
    'Visit Date: ': DateUtil.formatDateWithoutTime(controller.visitDate),
  }
  return (
    <ul className="particulars">
      {Object.entries(particulars).map(([label, value]) => (
        <li key={label}>
          <span className="soft">{label}</span>
          <strong>
            <bdi>{String(value ?? '')}</bdi>
          </strong>
        </li>
      ))}
    </ul>
  )
})

function PrescribedDrug({ order, number }: { order: DrugOrderViewModel; number: number }) {
  const printing = usePrinting()
  const isStopped = order.isDiscontinuedOrStopped()
  return (
    <Line
      cells={COLUMNS.length}
      note={order.additionalInstructions && `Treatment Notes: ${isolated(order.additionalInstructions)}`}
    >
      <td>{number}.</td>
      <th scope="row">
        <Struck when={isStopped}>{order.getDisplayName()}</Struck> {order.isNotSent && !printing && <NotSentYet />}
      </th>
      <td>
        {order.getDescription() || ' - '}{' '}
        {isStopped && (
          <span className="tag bad">stopped {DateUtil.formatDateWithoutTime(order.effectiveStopDate)}</span>
        )}
      </td>
      <td className="num">{order.getQuantityWithUnit()}</td>
      <td className="num">{DateUtil.formatDateWithoutTime(order.effectiveStartDate)}</td>
    </Line>
  )
}

function Treatment({ orders }: { orders: readonly DrugOrderViewModel[] }) {
  const provider = useProviderName(orders.at(-1)?.provider)
  return (
    <div className="group">
      {/* The patient's particulars above it have no heading. */}
      <h3 aria-level={2}>Treatment</h3>
      <div className="scroll">
        <table className="lines">
          <thead>
            <tr>
              {COLUMNS.map(column => (
                <th key={column} scope="col" className="num">
                  {column}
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
