import type { DrugOrderRecord } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { generateUuid } from '../../../util/uuid'
import { giveSameDose, withStop } from '../../orders/drugs/administration'
import { dateOf, lastSecondBefore, overAfter } from '../../orders/drugs/drugTimes'
import { afterItsOrder, changedBy, isStop, replacementOf } from './drugOrderChanges'

/** What is to be handed out for so many of the order's days. Of its whole quantity the patient would get another. */
function quantityFor(days: number, { dosingInstructions, effectiveStartDate, effectiveStopDate }: DrugOrderRecord) {
  const [start, stop] = [dateOf(effectiveStartDate), dateOf(effectiveStopDate)]
  const all = start && stop ? DateUtil.diffInDaysRegardlessOfTime(start, overAfter(stop)) : 0
  const quantity = Number(dosingInstructions?.quantity)
  return quantity && all > days ? Math.min(quantity, Math.ceil((quantity * days) / all)) : dosingInstructions?.quantity
}

const isAsNeeded = ({ dosingInstructions }: DrugOrderRecord) => Boolean(dosingInstructions?.asNeeded)

/** The order as it goes on until a change of it begins. */
function shortened(order: DrugOrderRecord, until: Date, change: DrugOrderRecord, day: string): DrugOrderRecord {
  const { effectiveStartDate, effectiveStopDate, encounterUuid, isNotSent, orderNumber, visit, ...own } = order
  const days = Math.max(1, DateUtil.diffInDaysRegardlessOfTime(DateUtil.now(), until))
  const dates = { dateActivated: null, dateStopped: null, scheduledDate: null, autoExpireDate: lastSecondBefore(until) }
  const dosingInstructions = { ...order.dosingInstructions, quantity: quantityFor(days, order) }
  const time = { ...dates, duration: days, durationUnits: day, dosingInstructions }
  const rest = { ...own, ...time, uuid: null, localUuid: generateUuid() }
  const { orderReasonConcept, orderReasonText } = change
  return replacementOf(
    order,
    isStop(change) ? withStop(rest, change) : { ...rest, orderReasonConcept, orderReasonText },
  )
}

/**
 * The server ends an order as soon as it hears of its revision, also when that starts on a later day, and takes no stop
 * for a later day. So that the patient is never without the drug in between, the order goes on until then as one of its
 * own, and a revision follows it. A drug that the same encounter has prescribed today, and that begins later with the same
 * dose, is corrected instead. `running` are the orders as they were loaded, and `day` is the hospital's name of that unit.
 */
export function withTimeBefore(
  orders: readonly DrugOrderRecord[],
  running: readonly DrugOrderRecord[],
  encounterUuid: string | null | undefined,
  day: string,
): DrugOrderRecord[] {
  const now = DateUtil.now()
  // The revision of today has ended a drug that the patient went on with.
  const isCorrection = (order: DrugOrderRecord, next: DrugOrderRecord) =>
    !changedBy(order) &&
    giveSameDose(order, next) &&
    isAsNeeded(order) === isAsNeeded(next) &&
    order.encounterUuid === encounterUuid &&
    DateUtil.isSameDate(order.effectiveStartDate as DateValue, now)
  return orders.flatMap(entry => {
    // Other programs write orders without a unit, and the server refuses any change of them that has none.
    const order = entry.durationUnits ? entry : { ...entry, durationUnits: day }
    const unsent = isStop(order) ? undefined : order.replaces?.localUuid
    const earlier = running.find(({ uuid, localUuid }) =>
      uuid ? uuid === changedBy(order) : localUuid && localUuid === unsent,
    )
    const from = dateOf(isStop(order) ? order.dateStopped : order.scheduledDate)
    const end = dateOf(earlier?.effectiveStopDate)
    const next = { ...order, action: null, previousOrderUuid: null, replaces: undefined }
    // It has run out on the open screen, and the server refuses any change of it.
    if (end && end <= now) return isStop(order) ? [] : [{ ...next, scheduledDate: from ?? now }]
    if (!earlier || !from || from <= now) return [afterItsOrder(order, earlier)]
    if (Number(dateOf(earlier.effectiveStartDate)) > Number(now))
      return [isStop(order) ? { ...order, dateActivated: now, scheduledDate: now, dateStopped: now } : order]
    // It ends by itself before.
    if (isStop(order)) return end && end <= from ? [] : [shortened(earlier, from, order, day)]
    if (isCorrection(earlier, order)) return [order]
    if (end && end < from) return [next]
    const until = shortened(earlier, from, order, day)
    // Whoever ends the drug before that day ends it for good. What replaces an unsent order goes by the name of that.
    return [until, { ...next, follows: (until.replaces ?? until).localUuid }]
  })
}
