import type { DrugOrderRecord, EncounterTransaction } from '../../../records/encounter'
import { DateUtil, type DateValue } from '../../../util/dates/dateUtil'
import { daysOf } from './lineArithmetic'
import { DURATION_UNITS } from './treatmentConfig'

const dateOf = (value: unknown) => DateUtil.parse(value as DateValue)

/** What the server will make of an order's dates. A stop shows the time for which its drug was taken. */
function datesOfUnsent(order: DrugOrderRecord, encounterDateTime: DateValue) {
  const start = dateOf(order.scheduledDate) ?? dateOf(encounterDateTime)
  if (order.action === 'DISCONTINUE')
    return {
      effectiveStartDate: dateOf(order.effectiveStartDate) ?? start,
      effectiveStopDate: dateOf(order.dateStopped) ?? start,
    }
  const days = daysOf(order.duration, order.durationUnits, DURATION_UNITS)
  return {
    dateActivated: dateOf(encounterDateTime),
    effectiveStartDate: start,
    effectiveStopDate: dateOf(order.autoExpireDate) ?? (start && days ? DateUtil.addDays(start, days) : null),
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

/** An order gives way to the one that revises or stops it. */
export function withoutReplaced<T extends DrugOrderRecord>(orders: readonly T[]): T[] {
  const replaced = new Set(orders.map(({ previousOrderUuid }) => previousOrderUuid))
  return orders.filter(({ uuid }) => !uuid || !replaced.has(uuid))
}

/** Whether the drug is still taken, or going to be. */
export function isRunning({ action, dateStopped, effectiveStopDate, voided }: DrugOrderRecord, now: Date): boolean {
  const stop = dateOf(effectiveStopDate)
  return !voided && !dateStopped && action !== 'DISCONTINUE' && (!stop || stop >= now)
}
