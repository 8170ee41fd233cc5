import { stopOf } from '../../common/domain/merge/drugOrderChanges'
import { overlappingLines } from '../../common/domain/orders/drugs/conflicts'
import type { DrugOrderViewModel as Line } from '../../common/domain/orders/drugs/drugOrderViewModel'
import { isSameDrug, isSameOrder, revises } from '../../common/domain/orders/drugs/identity'
import { gatherTreatments, linesToSave, type Prescriptions } from '../../common/domain/orders/drugs/prescriptions'
import type { StopReason } from '../../common/domain/orders/drugs/treatmentConfig'
import type { DrugOrderRecord } from '../../common/records/encounter'
import { CONFLICTING_DRUGS } from '../../common/util/constants/constants'
import { ClinicalConstants } from '../constants'

export const nameOfReason = (reason: StopReason | null | undefined): string | undefined =>
  typeof reason?.name === 'object' ? reason.name.name : reason?.name

function stopOrder(order: DrugOrderRecord, { dateStopped, orderReasonConcept, orderReasonText }: Line) {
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

/** Puts the new lines of all tabs, and one stop for each marked order, where the save finds them. */
export function saveTreatment(consultation: Prescriptions, running: readonly Line[], runOut: readonly Line[]): void {
  gatherTreatments(consultation, runOut)
  consultation.removableDrugs = consultation.discontinuedDrugs.flatMap(marked => {
    const order = orderToStop(marked, running)
    return order?.savedOrder ? [stopOrder(order.savedOrder, marked)] : []
  })
}

export const stoppedAndOrdered = ({ discontinuedDrugs }: Prescriptions, lines: readonly Line[]): Line[] =>
  lines.filter(line => discontinuedDrugs.some(marked => isSameDrug(marked, line)))

/** Of the lines of all tabs. */
export const overlapping = (consultation: Prescriptions): Line[] =>
  overlappingLines(linesToSave(consultation), consultation.activeAndScheduledDrugOrders)

/** Before the orders that are `running` now take the place of the consultation's last list. */
export function noteVanishedOrders(consultation: Prescriptions, running: readonly Line[]): void {
  const listed = consultation.activeAndScheduledDrugOrders.flatMap(order => [order.uuid, order.previousOrderUuid])
  for (const marked of consultation.discontinuedDrugs)
    marked.lastListedWith = orderToStop(marked, running)
      ? undefined
      : (marked.lastListedWith ?? listed.flatMap(uuid => uuid ?? []))
}

/** No list holds the steps between several revisions: the last is known by revising an order that nobody has seen. */
const followsUnseen = ({ previousOrderUuid }: Line, { lastListedWith }: Line) =>
  Boolean(previousOrderUuid && lastListedWith && !lastListedWith.includes(previousOrderUuid))

const continues = (order: Line, marked: Line) =>
  order.action === 'REVISE' && (revises(order, marked) || (isSameDrug(order, marked) && followsUnseen(order, marked)))

/** Somebody has revised an order since it was marked: its stop would not be sent, and the drug would go on. */
const stopsRevisedOrder = ({ activeAndScheduledDrugOrders: orders, discontinuedDrugs }: Prescriptions) =>
  discontinuedDrugs.some(marked => orders.some(order => continues(order, marked)))

/** Why the prescriptions can't be saved, whichever board is open. A device would hear it from the server too late. */
export function treatmentObjection(consultation: Prescriptions): string | undefined {
  if (stoppedAndOrdered(consultation, linesToSave(consultation)).length)
    return ClinicalConstants.errorMessages.discontinuingAndOrderingSameDrug
  if (stopsRevisedOrder(consultation)) return 'MEDICATION_CHANGED_MEANWHILE_KEY'
  return overlapping(consultation).length ? CONFLICTING_DRUGS : undefined
}
