import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'

interface Sortable {
  readonly effectiveStartDate?: DateValue
  readonly orderNumber?: number
}

/** Within a day always the earliest first. */
const sorter =
  (dayOrder: 1 | -1) =>
  <T extends Sortable>(orders: readonly T[] | null | undefined): T[] =>
    [...(orders ?? [])].sort((a, b) => {
      const seconds = DateUtil.diffInSeconds(a.effectiveStartDate, b.effectiveStartDate)
      if (!DateUtil.isSameDate(a.effectiveStartDate, b.effectiveStartDate)) return seconds * dayOrder || 0
      return seconds || Number(a.orderNumber) - Number(b.orderNumber) || 0
    })

/** A new list, the newest day first. */
export const sortDrugOrders = sorter(-1)
export const sortDrugOrdersInChronologicalOrder = sorter(1)
