import { randomUUID } from 'node:crypto'
import type { TestOrderRecord } from '../../../../app/common/records/encounter'
import { Refusal } from '../../http/answers'
import { serverDate } from '../dates'
import { type Circumstances, conceptInEncounter } from '../records/observationRecord'

type Orders = readonly TestOrderRecord[]

const notStanding = new Refusal(500, 'Cannot stop an order that is already stopped, expired or voided')
const ownName = new Refusal(500, 'Could not save: an order is given its identifier by the server')

const stands = ({ dateStopped, action, voided }: TestOrderRecord) => !dateStopped && !voided && action !== 'DISCONTINUE'

function withStopped(orders: Orders, uuid: string | null | undefined, at: Date): Orders {
  const order = orders.find(entry => entry.uuid === uuid)
  if (!order || !stands(order)) throw notStanding
  return orders.map(entry => (entry === order ? { ...entry, dateStopped: serverDate(at) } : entry))
}

function written({ voided, ...order }: TestOrderRecord, at: Date, { encounterUuid }: Circumstances): TestOrderRecord {
  const uuid = randomUUID()
  return {
    ...order,
    uuid,
    encounterUuid,
    concept: conceptInEncounter(order.concept.uuid) ?? order.concept,
    action: order.action ?? 'NEW',
    urgency: order.urgency || 'ROUTINE',
    dateCreated: serverDate(at),
    dateStopped: null,
    orderNumber: `ORD-${Number.parseInt(uuid.slice(0, 6), 16)}`,
  }
}

/**
 * The tests of an encounter after a save. Orders that the server gave out come back unchanged with the rest of a record;
 * only those without an identifier say something new. A test that is ordered again stands twice.
 */
export const layTestOrders = (stored: Orders, sent: Orders, at: Date, about: Circumstances): Orders =>
  sent.reduce((orders, order) => {
    if (order.uuid && !stored.some(({ uuid }) => uuid === order.uuid)) throw ownName
    if (order.uuid) return orders
    const isChange = order.action === 'REVISE' || order.action === 'DISCONTINUE'
    return [...(isChange ? withStopped(orders, order.previousOrderUuid, at) : orders), written(order, at, about)]
  }, stored)
