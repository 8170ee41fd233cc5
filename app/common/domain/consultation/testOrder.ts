import { model } from '../../page/model'
import type { NamedRecord } from '../../records/common'
import type { TestOrderRecord } from '../../records/encounter'
import { Order } from '../orders/order'

const URGENT = 'STAT'

/** A test, panel or examination of a consultation, as it is ordered, changed and withdrawn. */
export class TestOrder {
  /** Given by the server: an order that is saved on the device but not sent has none, and can still be changed. */
  readonly uuid: string | undefined
  readonly concept: NamedRecord
  readonly voided: boolean
  /** Of one that was picked from a catalogue. The server finds it by itself. */
  readonly orderTypeUuid: string | undefined
  commentToFulfiller: string | undefined
  isUrgent: boolean
  hasBeenModified = false
  /** The server has it, and the next save withdraws it. */
  isDiscontinued = false

  constructor({ commentToFulfiller, concept, orderTypeUuid, urgency, uuid, voided }: TestOrderRecord) {
    this.uuid = uuid || undefined
    this.concept = concept
    this.voided = Boolean(voided)
    this.orderTypeUuid = orderTypeUuid
    this.commentToFulfiller = commentToFulfiller ?? undefined
    this.isUrgent = urgency === URGENT
    model(this)
  }

  get name(): string {
    const { displayName, shortName, name } = this.concept
    return String(displayName || shortName || name || '')
  }

  get isStanding(): boolean {
    return !this.voided && !this.isDiscontinued
  }

  setNote(text: string): void {
    if (text === (this.commentToFulfiller ?? '')) return
    this.commentToFulfiller = text
    this.hasBeenModified = true
  }

  /** What a save has to say of it: nothing when the server has it as it is. */
  toRecord(): TestOrderRecord | undefined {
    const { commentToFulfiller, concept, uuid } = this
    // Null, because an urgency that is left out stays as it was stored.
    const order = { uuid, concept, commentToFulfiller, urgency: this.isUrgent ? URGENT : null }
    if (!uuid) return { ...order, concept: { name: concept.name || this.name, uuid: concept.uuid } }
    if (this.isDiscontinued) return Order.discontinue(order)
    return this.hasBeenModified ? Order.revise(order) : undefined
  }
}

const orderOf = (orders: readonly TestOrder[], conceptUuid: string) =>
  orders.find(({ concept, voided }) => !voided && concept.uuid === conceptUuid)

/** A test stands once in the list: one that was withdrawn is revived. */
export function orderTest(orders: TestOrder[], record: TestOrderRecord): void {
  const known = orderOf(orders, record.concept.uuid)
  if (known) known.isDiscontinued = false
  else orders.push(new TestOrder(record))
}

export function withdrawTest(orders: TestOrder[], conceptUuid: string): void {
  const order = orderOf(orders, conceptUuid)
  if (order?.uuid) order.isDiscontinued = true
  else if (order) orders.splice(orders.indexOf(order), 1)
}
