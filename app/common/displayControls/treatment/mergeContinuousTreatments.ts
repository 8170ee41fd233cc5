import type { DrugOrderViewModel } from '../../domain/orders/drugs/drugOrderViewModel'
import { hasSameDirections } from '../../domain/orders/drugs/lineArithmetic'
import { marksOf } from '../../domain/orders/drugs/orderAttributes'
import { DateUtil } from '../../util/dates/dateUtil'

/** Orders that continue one another, shown as one line. */
export interface Treatment {
  /** Gives the line its texts and its start, and carries the `span` and `lastStopDate` of all. */
  readonly first: DrugOrderViewModel
  /** From the first to the last, which tells whether the drug is still taken. */
  readonly orders: DrugOrderViewModel[]
}

function continues(kept: DrugOrderViewModel, next: DrugOrderViewModel): boolean {
  if (!kept.drug || !next.drug || kept.drug.uuid !== next.drug.uuid || !kept.lastStopDate) return false
  // The line would give the days of the earlier orders for a drug that is to be taken until further notice.
  if (!next.duration) return false
  // "Dispensed" must not stand for days whose drugs nobody has handed out yet.
  if (`${marksOf(kept).sort()}` !== `${marksOf(next).sort()}`) return false
  return (
    (kept.drugNonCoded || '') === (next.drugNonCoded || '') &&
    hasSameDirections(kept, next) &&
    kept.isDiscontinuedOrStopped() === next.isDiscontinuedOrStopped() &&
    DateUtil.diffInDaysRegardlessOfTime(kept.lastStopDate, next.scheduledDate) <= 1
  )
}

function extend({ first, orders }: Treatment, order: DrugOrderViewModel): void {
  const { duration, durationUnit, effectiveStopDate } = order
  if (duration && durationUnit)
    first.span = { ...first.span, [durationUnit]: (first.span[durationUnit] ?? 0) + duration }
  first.lastStopDate = effectiveStopDate
  orders.push(order)
}

/** The treatments by their start, the earliest first. An order joins the first treatment that it continues. */
export function mergeContinuousTreatments(orders: readonly DrugOrderViewModel[]): Treatment[] {
  const treatments: Treatment[] = []
  for (const order of orders.toSorted((a, b) => Number(a.effectiveStartDate) - Number(b.effectiveStartDate))) {
    order.span = {}
    const continued = treatments.find(({ first }) => continues(first, order))
    const treatment = continued ?? { first: order, orders: [] }
    if (!continued) treatments.push(treatment)
    extend(treatment, order)
  }
  return treatments
}
