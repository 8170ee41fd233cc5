import { randomUUID } from 'node:crypto'
import type { DrugOrderRecord, TestOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { momentOf, serverDate } from '../dates'
import { type Circumstances, conceptInEncounter } from '../records/observationRecord'
import { drugRecord, overlaps } from './pharmacy'

const alreadyActive = new Refusal(
  400,
  '[Cannot have more than one active order for the same orderable and care setting at same time]',
  '[Order.cannot.have.more.than.one]',
)
const alreadyStopped = new Refusal(400, 'Cannot discontinue an order that is already stopped, expired or voided')

type Order = TestOrderRecord | DrugOrderRecord
const stands = ({ dateStopped, action, voided }: Order) => !dateStopped && !voided && action !== 'DISCONTINUE'

/** The list after the order named by a revision or an end has been stopped. */
function stopped<T extends Order>(orders: readonly T[], uuid: string | null | undefined, at: Date, why?: object): T[] {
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
const isNew = ({ uuid }: Order) => !uuid

export function layTestOrders(
  stored: readonly TestOrderRecord[],
  sent: readonly TestOrderRecord[],
  at: Date,
  about: Circumstances,
): TestOrderRecord[] {
  return sent.filter(isNew).reduce<TestOrderRecord[]>(
    (orders, order) => {
      const others = order.previousOrderUuid ? stopped(orders, order.previousOrderUuid, at) : orders
      if (
        order.action !== 'DISCONTINUE' &&
        others.some(other => stands(other) && other.concept.uuid === order.concept.uuid)
      )
        throw alreadyActive
      const concept = conceptInEncounter(order.concept.uuid) ?? order.concept
      const uuid = randomUUID()
      const next = {
        ...order,
        uuid,
        concept,
        action: order.action ?? 'NEW',
        urgency: order.urgency || 'ROUTINE',
        dateCreated: serverDate(at),
        dateStopped: null,
        voided: false,
      }
      return [
        ...others,
        { ...next, orderNumber: `ORD-${Number.parseInt(uuid.slice(0, 6), 16)}`, encounterUuid: about.encounterUuid },
      ]
    },
    [...stored],
  )
}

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
