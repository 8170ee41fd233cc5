import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { groupBy } from '../../../util/groupBy'
import { DrugOrder } from '../drugOrder'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'

/** One drug of the chart, with all its orders. */
class ScheduledDrug {
  private readonly periods: readonly DrugOrder[]

  constructor(
    readonly name: string | undefined,
    readonly orders: readonly Line[],
    chartEnd: DateValue,
  ) {
    this.periods = orders.map(({ effectiveStartDate, effectiveStopDate, dateStopped }) =>
      DrugOrder.create({ effectiveStartDate, effectiveStopDate: effectiveStopDate ?? chartEnd, dateStopped }),
    )
  }

  isActiveOnDate(date: Date): boolean {
    return this.periods.some(period => period.isActiveOnDate(date))
  }

  getStatusOnDate(date: Date): 'active' | 'inactive' | 'stopped' {
    const ofDay = this.periods.filter(period => period.isActiveOnDate(date))
    if (!ofDay.length) return 'inactive'
    return ofDay.every(period => period.getStatusOnDate(date) === 'stopped') ? 'stopped' : 'active'
  }

  isActive(): boolean {
    return this.orders.some(order => order.isActive())
  }
}

/** The drug chart of a stay in hospital. */
export class DrugSchedule {
  readonly days: ReturnType<typeof DateUtil.createDays>
  readonly drugs: readonly ScheduledDrug[]

  constructor(
    readonly fromDate: DateValue,
    readonly toDate: DateValue,
    readonly drugOrders: readonly Line[],
  ) {
    this.days = DateUtil.createDays(fromDate, toDate)
    const byName = groupBy(drugOrders, order => order.getDrugOrderName())
    this.drugs = [...byName].map(([name, orders]) => new ScheduledDrug(name, orders, toDate))
  }

  /** Of the orders that fall in the period. What is to be given until further notice has no end. */
  static create(fromDate: DateValue, toDate: DateValue, drugOrders: readonly Line[]): DrugSchedule {
    const [from, to] = [Number(DateUtil.parse(fromDate)), Number(DateUtil.parse(toDate))]
    const within = ({ effectiveStartDate: start, effectiveStopDate: stop }: Line) =>
      Number(start) < to && (!stop || Number(stop) >= from)
    return new DrugSchedule(fromDate, toDate, drugOrders.filter(within))
  }

  hasDrugOrders(): boolean {
    return this.drugOrders.length > 0
  }
}
