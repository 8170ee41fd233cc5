import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { dateOf, lastSecondBefore, overAfter } from './drugTimes'
import { daysOf } from './lineArithmetic'
import { DURATION_UNITS } from './treatmentConfig'

/** The name of a list in the server's answer. */
export const OTHER_ACTIVE = 'Other Active DrugOrders'

/** What the server will make of an order's dates. A stop shows the time for which its drug was taken. */
function datesOfUnsent(order: DrugOrderRecord, encounterDateTime: DateValue) {
  const dateActivated = dateOf(order.dateActivated) ?? dateOf(encounterDateTime)
  const start = dateOf(order.scheduledDate) ?? dateActivated
  if (order.action === 'DISCONTINUE')
    return {
      effectiveStartDate: dateOf(order.effectiveStartDate) ?? start,
      effectiveStopDate: dateOf(order.dateStopped) ?? start,
    }
  const days = daysOf(order.duration, order.durationUnits, DURATION_UNITS)
  return {
    dateActivated,
    effectiveStartDate: start,
    effectiveStopDate:
      dateOf(order.autoExpireDate) ?? (start && days ? lastSecondBefore(DateUtil.addDays(start, days)) : null),
  }
}

/**
 * The drug orders of an encounter as every reader takes them: one that is not sent yet says so, and gets the dates that
 * the server would give it. Nothing of this is stored.
 */
export const drugOrdersOf = ({
  drugOrders,
  encounterDateTime,
  encounterUuid,
}: Partial<Pick<EncounterTransaction, 'drugOrders' | 'encounterDateTime' | 'encounterUuid'>>): DrugOrderRecord[] =>
  (drugOrders ?? []).map(order =>
    order.uuid ? order : { ...order, ...datesOfUnsent(order, encounterDateTime), encounterUuid, isNotSent: true },
  )

/**
 * Whether that moment belongs to a later day. The hour doesn't count: the clock of a device may be behind the server's,
 * and a drug that was just stopped would read as taken. What ends with the last second of a day goes on until the next.
 */
function isAhead(value: unknown, now = DateUtil.now()): boolean {
  const moment = dateOf(value)
  return Boolean(moment && DateUtil.getDate(overAfter(moment)) > now)
}

/** Whether somebody has ended it. One that is to end on a later day counts until then. */
export const isStopped = ({ dateStopped }: Pick<DrugOrderRecord, 'dateStopped'>, now?: Date): boolean =>
  Boolean(dateStopped) && !isAhead(dateStopped, now)

/** When the order that this one revises or stops came to its end. */
function endBy({ action, dateActivated, effectiveStartDate, effectiveStopDate, uuid }: DrugOrderRecord): unknown {
  if (action !== 'DISCONTINUE') return effectiveStartDate
  return uuid ? (dateActivated ?? effectiveStartDate) : effectiveStopDate
}

/**
 * An order gives way to the one that revises or stops it, on the day on which that comes into force. To one that is not
 * sent it gives way at once, as at the server: where the drug goes on until then, an order of its own says so.
 */
export function withoutReplaced<T extends DrugOrderRecord>(orders: readonly T[]): T[] {
  const changes = new Map(orders.map(order => [order.previousOrderUuid, order]))
  const goesOn = (order: T, change: T) => {
    const end = endBy(change)
    const isTakenBefore = Number(dateOf(end)) > Number(dateOf(order.effectiveStartDate))
    return Boolean(change.uuid) && !isStopped(order) && isAhead(end) && isTakenBefore
  }
  return orders.filter(order => {
    const change = order.uuid && changes.get(order.uuid)
    return !change || goesOn(order, change)
  })
}

/**
 * An order and what ended it may lie in different encounters, and each knows only its half. Answers a function that
 * gives either of them the time for which the drug was taken, and the order the reason of its stop.
 */
export function timesTaken(all: readonly DrugOrderRecord[]): (order: DrugOrderRecord) => Partial<DrugOrderRecord> {
  const sent = new Map(all.flatMap(order => (order.uuid ? [[order.uuid, order]] : [])))
  const ending = new Map(
    all.flatMap(order => (order.action !== 'NEW' && order.previousOrderUuid ? [[order.previousOrderUuid, order]] : [])),
  )
  return order => {
    const stopped = order.action === 'DISCONTINUE' && sent.get(order.previousOrderUuid ?? '')
    if (stopped)
      return { effectiveStartDate: stopped.effectiveStartDate, effectiveStopDate: stopped.dateStopped ?? endBy(order) }
    const next = !order.dateStopped && ending.get(order.uuid ?? '')
    const end = next && dateOf(endBy(next))
    if (!next || !end) return {}
    const { orderReasonConcept, orderReasonText } = next
    const reason = next.action === 'DISCONTINUE' && { orderReasonConcept, orderReasonText }
    return { ...(!isAhead(end) && { dateStopped: end }), effectiveStopDate: end, ...reason }
  }
}

/** Whether the drug is still taken, or going to be. */
export function isRunning(order: DrugOrderRecord, now: Date): boolean {
  const stop = dateOf(order.effectiveStopDate)
  return !order.voided && !isStopped(order, now) && order.action !== 'DISCONTINUE' && (!stop || stop >= now)
}

/** The orders that have come to their end since that moment, without being stopped or revised. */
export const runOutSince = (since: Date, orders: readonly DrugOrderRecord[]): DrugOrderRecord[] =>
  withoutReplaced(orders).filter(order => isRunning(order, since) && !isRunning(order, DateUtil.now()))
