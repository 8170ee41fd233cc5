import { stopOf } from '../../common/domain/merge/drugs/drugOrderChanges'
import { latest } from '../../common/domain/merge/drugs/drugOrderMerge'
import type { DrugOrderViewModel as Line } from '../../common/domain/orders/drugs/drugOrderViewModel'
import { isSameOrder, readsAsSameDrug, revises } from '../../common/domain/orders/drugs/identity'
import {
  gatherTreatments,
  linesToSave,
  type Prescriptions,
  planOf,
} from '../../common/domain/orders/drugs/prescriptions'
import { isRunning } from '../../common/domain/orders/drugs/savedOrders'
import { nameOfReason } from '../../common/domain/orders/drugs/stopReason'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { CONFLICTING_DRUGS } from '../../common/util/constants/constants'
import { DateUtil } from '../../common/util/dates/dateUtil'

/** What is stopped along with another order is stopped for its reason. */
function stopOrder(order: DrugOrderRecord, marked: Line) {
  const { dateStopped, stoppedWith } = marked
  const { orderReasonConcept, orderReasonText } = stoppedWith?.isMarkedForDiscontinue ? stoppedWith : marked
  const name = nameOfReason(orderReasonConcept)
  const reason = name && { orderReasonConcept: { name, uuid: orderReasonConcept?.uuid } }
  return stopOf(order, {
    dateActivated: dateStopped,
    scheduledDate: dateStopped,
    dateStopped,
    orderReasonText,
    ...reason,
  })
}

/** An order that has left the `running` ones needs no stop; but only the store can tell of one that was not sent. */
const orderToStop = (marked: Line, running: readonly Line[]) =>
  running.find(line => isSameOrder(line, marked)) ?? (marked.isNotSent || marked.isUnlisted ? marked : undefined)

/**
 * Puts the new lines of all tabs, and one stop for each marked order, where the save finds them. A refused stop is taken
 * back by what is decided now about the drug that is given, not by taking back an order that the server doesn't have.
 */
export function saveTreatment(
  consultation: Prescriptions,
  running: readonly Line[],
  runOut: readonly Line[],
  refusedStops: readonly Line[],
): void {
  gatherTreatments(consultation, runOut)
  const { discontinuedDrugs, newlyAddedTreatments } = consultation
  const stopped = discontinuedDrugs.filter(({ uuid }) => uuid)
  const goesOn = ({ follows, previousOrderUuid }: Line) => Boolean(previousOrderUuid || follows?.uuid)
  const decided = [...stopped, ...newlyAddedTreatments.filter(goesOn)]
  const settled = refusedStops.filter(stop => decided.some(line => readsAsSameDrug(line, stop)))
  consultation.removableDrugs = [...discontinuedDrugs, ...settled].flatMap(marked => {
    const order = orderToStop(marked, running)
    return order?.savedOrder ? [stopOrder(order.savedOrder, marked)] : []
  })
}

/** A revision may take the place of later orders of its drug, which it stops. */
export function stoppedAndOrdered({ discontinuedDrugs }: Prescriptions, lines: readonly Line[]): Line[] {
  const isStopped = (line: Line) => (marked: Line) =>
    line.isRevision ? revises(line, marked) : !marked.stoppedWith?.isRevision && readsAsSameDrug(marked, line)
  return lines.filter(line => discontinuedDrugs.some(isStopped(line)))
}

export const STOPPED_AND_ORDERED = 'MEDICATION_STOPPED_AND_ORDERED_KEY'

export const lacksQuantity = ({ isQuantityAsked, quantity }: Line): boolean => isQuantityAsked && !quantity

/** Before the consultation. A day of January that is typed in December lies a year back. */
export function isOver({ effectiveStopDate: stop }: Line, { encounterDateTime }: Prescriptions): boolean {
  return Boolean(stop && stop < (DateUtil.parse(encounterDateTime) ?? DateUtil.now()))
}

/** What is wrong with new lines, whatever else the patient takes. */
export function faultIn(lines: readonly Line[], consultation: Prescriptions): string | undefined {
  if (lines.some(lacksQuantity)) return 'MEDICATION_QUANTITY_MISSING_KEY'
  return lines.some(line => isOver(line, consultation)) ? 'MEDICATION_OVER_BY_NOW_KEY' : undefined
}

/** Of the lines of all tabs. */
export const overlapping = (consultation: Prescriptions): Line[] => planOf(consultation).refused

/** A revision may be revised in turn, with another drug. `orders` are those that the patient has had, as of now. */
export function noteRevisedOrders({ discontinuedDrugs }: Prescriptions, orders: readonly DrugOrderRecord[]): void {
  for (const marked of discontinuedDrugs) {
    const fate = latest(orders, marked.savedOrder)
    marked.isRevisedMeanwhile = fate && fate !== marked.savedOrder && isRunning(fate, DateUtil.now())
  }
}

/** Why the prescriptions can't be saved, whichever board is open. A device would hear it from the server too late. */
export function treatmentObjection(consultation: Prescriptions): string | undefined {
  const lines = linesToSave(consultation)
  if (stoppedAndOrdered(consultation, lines).length) return STOPPED_AND_ORDERED
  // Their stops would not be sent, and the drugs would go on.
  if (consultation.discontinuedDrugs.some(marked => marked.isRevisedMeanwhile))
    return 'MEDICATION_CHANGED_MEANWHILE_KEY'
  return faultIn(lines, consultation) ?? (overlapping(consultation).length ? CONFLICTING_DRUGS : undefined)
}
