import { observer } from 'mobx-react-lite'
import { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { frequencyAndNeed } from '../../domain/orders/drugs/lineTexts'
import { sortDrugOrdersInChronologicalOrder } from '../../domain/orders/drugs/sorting'
import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { widget } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { known } from '../../util/calls/notOnDevice'
import { DateUtil } from '../../util/dates/dateUtil'
import { ControlFrame } from '../frame/ControlFrame'
import { Line } from '../frame/Line'
import { Signature } from '../frame/Signature'
import { useTitle } from '../frame/titles'
import type { DrugSources } from '../treatment/drugLines'
import { Struck, TakenMark } from '../treatment/TreatmentTable'
import './drugOrderDetails.css'

interface Inputs {
  readonly patient: { readonly uuid: string }
  readonly section: Titled & {
    readonly dashboardConfig?: {
      readonly drugConceptSet?: string
      readonly showOnlyActive?: boolean
      readonly showDetailsButton?: boolean
    }
  }
  readonly enrollment?: string | null
}

const COLUMNS = [
  'DRUG_DETAILS_DRUG_NAME',
  'DRUG_DETAILS_DOSE_INFO',
  'DRUG_DETAILS_ROUTE',
  'DRUG_DETAILS_FREQUENCY',
  'DRUG_DETAILS_START_DATE',
  'DRUG_DETAILS_ADDITIONAL_INSTRUCTIONS',
]

class DrugOrderDetailsController {
  readonly orders = new Load(() => this.fetch())

  /** An unknown set has no drugs. */
  get concepts() {
    const settings = this.inputs.section.dashboardConfig
    return { settings, unanswered: () => (this.orders.value?.length ? [] : [settings?.drugConceptSet].filter(Boolean)) }
  }

  constructor(
    private readonly services: DrugSources,
    readonly inputs: Inputs,
  ) {}

  private async fetch() {
    const { treatmentConfig, treatmentService } = this.services
    const { patient, section, enrollment } = this.inputs
    const { drugConceptSet, showOnlyActive } = section.dashboardConfig ?? {}
    const [orders, config] = await Promise.all([
      treatmentService.getAllDrugOrdersFor(patient.uuid, drugConceptSet, undefined, undefined, enrollment),
      treatmentConfig(),
    ])
    const lines = known(orders).map(order => DrugOrderViewModel.forDisplay(order, config))
    return sortDrugOrdersInChronologicalOrder(
      lines.filter(line => !showOnlyActive || line.isActive() || line.isScheduled()),
    )
  }
}

const Order = ({ order, offersDetails }: { order: DrugOrderViewModel; offersDetails?: boolean }) => (
  <Line
    cells={COLUMNS.length}
    signature={<Signature of={order} date={order.effectiveStartDate} />}
    offersDetails={offersDetails}
    printsSignature
  >
    <th scope="row">
      <Struck when={order.isDiscontinuedOrStopped()}>{order.getDrugOrderName(false)}</Struck>{' '}
      <TakenMark orders={[order]} />
    </th>
    <td>{order.getDoseAndUnits()}</td>
    <td>{order.route}</td>
    <td>{frequencyAndNeed(order)}</td>
    <td className="num">{DateUtil.formatDateWithoutTime(order.effectiveStartDate)}</td>
    <td className="written">{order.additionalInstructions}</td>
  </Line>
)

/** The orders of one set of drugs, the oldest first. */
export const DrugOrderDetails = widget(
  DrugOrderDetailsController,
  observer(({ controller: { concepts, orders, inputs } }: { controller: DrugOrderDetailsController }) => {
    const translate = useTranslate()
    return (
      <ControlFrame
        id="dashboard-drug-order-details"
        title={useTitle(inputs.section)}
        load={orders}
        concepts={concepts}
        empty="NO_DRUG_DETAILS_MESSAGE"
        latestVisits={inputs.enrollment ? 'enrolment' : undefined}
      >
        {lines => (
          <div className="scroll drug-details">
            <table className="lines">
              <thead>
                <tr>
                  {COLUMNS.map(key => (
                    <th key={key} scope="col">
                      {translate(key)}
                    </th>
                  ))}
                </tr>
              </thead>
              {lines.map(order => (
                <Order
                  key={order.key}
                  order={order}
                  offersDetails={inputs.section.dashboardConfig?.showDetailsButton}
                />
              ))}
            </table>
          </div>
        )}
      </ControlFrame>
    )
  }),
)
