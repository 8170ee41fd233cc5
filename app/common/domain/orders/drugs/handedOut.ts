import type { DrugOrderRecord } from '../../../records/encounter'
import type { DrugOrderViewModel as Line } from './drugOrderViewModel'
import { dateOf } from './drugTimes'
import { hasSameDirections } from './lineArithmetic'

const timeOf = (value: unknown) => Number(dateOf(value) ?? Number.POSITIVE_INFINITY)
const givenAt = ({ dateActivated, effectiveStartDate }: Line) => timeOf(dateActivated ?? effectiveStartDate)

/** As it was prescribed, whatever has ended it since. */
const plannedEnd = ({ effectiveStopDate, savedOrder }: Line) =>
  timeOf((savedOrder as DrugOrderRecord | undefined)?.autoExpireDate ?? effectiveStopDate)

/**
 * Whether the tablets of the earlier order do for the one that changes it. Until a change or a stop from a later day, a
 * drug goes on as an order of its own; and a refill that is put off is ordered anew.
 */
function lastsFor(earlier: Line, order: Line): boolean {
  if (order.action === 'DISCONTINUE') return true
  if (!hasSameDirections(order, earlier)) return false
  const isPutOff = givenAt(order) < Number(earlier.effectiveStartDate)
  return isPutOff
    ? order.getDurationAndDurationUnits() === earlier.getDurationAndDurationUnits()
    : plannedEnd(order) <= plannedEnd(earlier)
}

/** The orders of a visit for which something has to be handed out. `all` are those that the patient has ever had. */
export function toHandOut(ofVisit: readonly Line[], all: readonly Line[]): Line[] {
  const isAtHand = (order: Line, visitStart: number): boolean => {
    const earlier = order.previousOrderUuid && all.find(({ uuid }) => uuid === order.previousOrderUuid)
    if (!earlier) return order.action === 'DISCONTINUE'
    return lastsFor(earlier, order) && (givenAt(earlier) < visitStart || isAtHand(earlier, visitStart))
  }
  return ofVisit.filter(order => !isAtHand(order, timeOf(order.visit?.startDateTime)))
}
