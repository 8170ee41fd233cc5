import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { sortDrugOrders } from '../../../common/domain/orders/drugs/sorting'
import { DateUtil } from '../../../common/util/dates/dateUtil'

/** Here a coded drug is never the same as one that is not. */
const isOneDrug = (a: Line, b: Line) =>
  a.drug && b.drug ? a.drug.uuid === b.drug.uuid : Boolean(a.drugNonCoded) && a.drugNonCoded === b.drugNonCoded

const getInactiveDrugsFromPastVisit = (active: readonly Line[], previousVisit: readonly Line[]) =>
  previousVisit.filter(past => !active.some(order => order === past || isOneDrug(order, past)))

/**
 * The orders of order sets, the scheduled and the active ones, then the last visit's drugs that are no longer given.
 */
export function recentOrders(activeAndScheduled: readonly Line[], previousVisit: readonly Line[]): Line[] {
  const now = DateUtil.now()
  const isScheduled = ({ effectiveStartDate }: Line) => Number(effectiveStartDate) > Number(now)
  const single = activeAndScheduled.filter(({ orderGroupUuid }) => !orderGroupUuid)
  const orders = [
    ...activeAndScheduled.filter(({ orderGroupUuid }) => orderGroupUuid),
    ...sortDrugOrders(single.filter(isScheduled)),
    ...sortDrugOrders(single.filter(order => !isScheduled(order))),
    ...sortDrugOrders(getInactiveDrugsFromPastVisit(single, previousVisit)),
  ]
  return [...new Set(orders)]
}
