import { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { toHandOut } from '../../domain/orders/drugs/handedOut'
import { sortDrugOrders } from '../../domain/orders/drugs/sorting'
import type { PatientDisplayRecord } from '../../domain/patient/patientMapper'
import { Load } from '../../page/load/load'
import { patientFilters } from '../../patient/patientFilters'
import type { DateValue } from '../../util/dates/dateUtil'
import { instantOf } from '../../util/dates/instantOf'
import type { Uses } from '../frame/services'
import { type DrugSources, prescribedLines } from './drugLines'

interface PrescriptionInputs {
  readonly patient: PatientDisplayRecord
  /** Without one, the patient's latest visit. */
  readonly visitUuid?: string
  readonly visitDate?: DateValue
}

/** The drugs of order sets as they came, then the others. Orders that are not sent have no `uuid` to repeat. */
function inPrintOrder(orders: readonly DrugOrderViewModel[]): DrugOrderViewModel[] {
  const all = [
    ...orders.filter(order => order.orderGroupUuid),
    ...sortDrugOrders(orders.filter(order => !order.orderGroupUuid)),
  ]
  return all.filter(({ uuid }, place) => !uuid || all.findIndex(order => order.uuid === uuid) === place)
}

/** A device answers what it has not sent beside the last visit that it knows, whose drugs were handed out long ago. */
function ofLatestVisit(orders: readonly DrugOrderViewModel[]): DrugOrderViewModel[] {
  const startOf = ({ visit }: DrugOrderViewModel) => instantOf(visit?.startDateTime)
  const latest = Math.max(...orders.map(startOf))
  return orders.filter(order => startOf(order) === latest)
}

export class PrescriptionController {
  /** No orders is a prescription too: the patient's particulars alone. */
  readonly orders = new Load(
    () => this.fetch(),
    () => false,
  )

  constructor(
    private readonly services: DrugSources & Uses<'$zanvikTranslate' | 'configurations'>,
    readonly inputs: PrescriptionInputs,
  ) {}

  get age(): string {
    return patientFilters(this.services).dateToAge(this.inputs.patient.birthdate)
  }

  get visitDate(): DateValue {
    return this.inputs.visitDate ?? this.orders.value?.[0]?.visit?.startDateTime
  }

  private async fetch() {
    const { patient, visitUuid } = this.inputs
    const { ofVisits } = await prescribedLines(
      this.services,
      patient.uuid,
      1,
      false,
      visitUuid ? [visitUuid] : [],
      '',
      '',
      '',
    )
    return inPrintOrder(await this.toHandOut(ofLatestVisit(ofVisits)))
  }

  private async toHandOut(orders: readonly DrugOrderViewModel[]) {
    if (!orders.some(({ previousOrderUuid }) => previousOrderUuid)) return orders
    const all = await this.services.treatmentService.getDrugOrdersOfAllTime(this.inputs.patient.uuid)
    return toHandOut(
      orders,
      all.map(order => DrugOrderViewModel.forDisplay(order)),
    )
  }
}
