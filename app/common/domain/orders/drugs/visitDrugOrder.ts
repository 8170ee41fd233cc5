import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import type { DateValue } from '../../../util/dates/dateUtil'
import { type MappedOrder, OrdersMapper } from '../ordersMapper'
import { DrugOrderViewModel } from './drugOrderViewModel'
import { DrugSchedule } from './drugSchedule'
import { drugOrdersOf } from './savedOrders'

type Order = Pick<DrugOrderRecord, 'action' | 'previousOrderUuid' | 'uuid' | 'voided'> & {
  readonly encounterUuid?: unknown
}

/** Without voided orders and stops; of an order that was revised in its own encounter only the revision. */
export function standingOrders<T extends Order>(orders: readonly T[]): T[] {
  const kept = orders.filter(({ voided, action }) => !voided && action !== 'DISCONTINUE')
  const revisions = kept.filter(({ action, previousOrderUuid }) => action === 'REVISE' && previousOrderUuid)
  return kept.filter(
    ({ uuid, encounterUuid }) =>
      !revisions.some(revision => revision.previousOrderUuid === uuid && revision.encounterUuid === encounterUuid),
  )
}

interface OrdersOfDay {
  readonly date: Date
  readonly orders: readonly DrugOrderViewModel[]
}

const mapper = new OrdersMapper(order => order.drugNonCoded || (order as DrugOrderRecord).drug?.name)

/** The drug orders of a visit by the day of their start, with the drug chart when the patient was admitted. */
export class VisitDrugOrder {
  private constructor(
    readonly orders: readonly DrugOrderViewModel[],
    readonly ipdDrugSchedule: DrugSchedule | undefined,
  ) {}

  static create(encounters: readonly EncounterTransaction[], admissionDate?: DateValue, dischargeDate?: DateValue) {
    // The mapper writes on the orders that it is given.
    const own = encounters.map(one => ({ ...one, drugOrders: drugOrdersOf(one).map(order => ({ ...order })) }))
    const lines = mapper.map(own, 'drugOrders').map(order => DrugOrderViewModel.createFromContract(order))
    return VisitDrugOrder.createFromDrugOrders(lines, admissionDate, dischargeDate)
  }

  static createFromDrugOrders(
    lines: readonly DrugOrderViewModel[],
    admissionDate?: DateValue,
    dischargeDate?: DateValue,
  ) {
    const orders = standingOrders(lines)
    return new VisitDrugOrder(
      orders,
      admissionDate ? DrugSchedule.create(admissionDate, dischargeDate, orders) : undefined,
    )
  }

  hasIPDDrugSchedule(): boolean {
    return this.ipdDrugSchedule?.hasDrugOrders() ?? false
  }

  getIPDDrugs() {
    return this.ipdDrugSchedule?.drugs ?? []
  }

  /** The newest day first. */
  getDrugOrderGroups(): readonly OrdersOfDay[] {
    return mapper.group(this.orders as readonly object[] as MappedOrder[]) as readonly object[] as OrdersOfDay[]
  }
}
