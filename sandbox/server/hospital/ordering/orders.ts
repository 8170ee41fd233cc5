import { randomUUID } from 'node:crypto'
import type { DrugOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { momentOf, serverDate } from '../dates'
import type { Circumstances } from '../records/observationRecord'
import { drugRecord, overlaps } from './pharmacy'

const alreadyActive = new Refusal(500, '[Order.cannot.have.more.than.one]')
const alreadyStopped = new Refusal(500, 'Cannot stop an order that is already stopped, expired or voided')

const stands = ({ dateStopped, action, voided }: DrugOrderRecord) => !dateStopped && !voided && action !== 'DISCONTINUE'

/** The list after the order named by a revision or an end has been stopped. */
function stopped(
  orders: readonly DrugOrderRecord[],
  uuid: string | null | undefined,
  at: Date,
  why?: object,
): DrugOrderRecord[] {
  const order = orders.find(entry => entry.uuid === uuid)
  if (!order || !stands(order)) throw alreadyStopped
  return orders.map(entry =>
    entry === order ? { ...entry, ...why, dateStopped: serverDate(at), effectiveStopDate: serverDate(at) } : entry,
  )
}

/**
 * Orders that the server gave out come back unchanged with the rest of a record; only those without an identifier say
 * something new.
 */
const isNew = ({ uuid }: DrugOrderRecord) => !uuid

/** Takes the prescriptions of a save into all that the patient was ever prescribed. */
export function layDrugOrders(
  stored: readonly DrugOrderRecord[],
  sent: readonly DrugOrderRecord[],
  at: Date,
  about: Circumstances,
): DrugOrderRecord[] {
  return sent.filter(isNew).reduce<DrugOrderRecord[]>(
    (orders, order) => {
      const replaces = order.action === 'REVISE' || order.action === 'DISCONTINUE'
      const next = drugRecord(randomUUID(), order, at, about)
      const end = order.action === 'REVISE' ? momentOf(next.effectiveStartDate) : momentOf(order.dateStopped)
      const why = { orderReasonConcept: order.orderReasonConcept, orderReasonText: order.orderReasonText }
      const others = replaces ? stopped(orders, order.previousOrderUuid, end ?? at, why) : orders
      if (order.action !== 'DISCONTINUE' && others.some(other => stands(other) && overlaps(next, other)))
        throw alreadyActive
      return [...others, next]
    },
    [...stored],
  )
}
