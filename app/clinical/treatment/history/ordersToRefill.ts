import { isSameDrugAtServer } from '../../../common/domain/merge/drugs/drugCourses'
import { latest } from '../../../common/domain/merge/drugs/drugOrderMerge'
import { endsByStop } from '../../../common/domain/orders/drugs/administration'
import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import { dateOf } from '../../../common/domain/orders/drugs/drugTimes'
import { passingTime } from '../../../common/page/passingTime'
import type { DrugOrderRecord } from '../../../common/records/encounter'

/** A line also has the marks of the open screen, which say nothing of what was taken. */
const recordOf = ({ savedOrder = {} }: Line): DrugOrderRecord => savedOrder

const startOf = (line: Line) => Number(dateOf(recordOf(line).effectiveStartDate))

/** What was stopped before it began was never taken. About a drug that the server refuses others have decided. */
function isTaken(line: Line): boolean {
  const { dateStopped, effectiveStopDate, isRefused } = recordOf(line)
  const stop = dateOf(dateStopped ?? effectiveStopDate)
  return !isRefused && startOf(line) <= Number(passingTime()) && (!stop || Number(stop) > startOf(line))
}

const lastTaken = (lines: readonly Line[]): Line | undefined =>
  lines
    .filter(isTaken)
    .reduce<Line | undefined>((last, line) => (last && startOf(last) > startOf(line) ? last : line), undefined)

/** Somebody has revised or stopped it: the server ends an order in the same way for both. */
const isEnded = (order: DrugOrderRecord) => Boolean(order.dateStopped) || endsByStop(order)

/**
 * The orders by which the drugs of a list go on, one for each: the last one of the list, or if somebody has changed that, the
 * one by which the drug was last taken. What was stopped stays stopped. `known` are the orders of the list and all that the
 * patient was given since.
 */
export function ordersToRefill(listed: readonly Line[], known: readonly Line[]): Line[] {
  const toRefill = listed.flatMap(line => {
    const ofDrug = known.filter(other => isSameDrugAtServer(recordOf(other), recordOf(line)))
    const [last, shown] = [lastTaken(ofDrug), lastTaken(ofDrug.filter(other => listed.includes(other)))]
    if (!last || !shown) return []
    const fate = latest(ofDrug.map(recordOf), recordOf(last)) ?? {}
    if (isEnded(fate)) return []
    return isEnded(recordOf(shown)) ? last : shown
  })
  return [...new Set(toRefill)]
}
