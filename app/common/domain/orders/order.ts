import type { TestOrderRecord } from '../../records/encounter'
import { type ConceptName, nameOfType } from '../../util/conceptNames'

interface Orderable {
  readonly uuid: string
  readonly names: readonly ConceptName[]
}

/** A change of an order that the server has: it takes over the note and the urgency. */
const changeOf = (order: TestOrderRecord, action: 'REVISE' | 'DISCONTINUE'): TestOrderRecord => ({
  concept: order.concept,
  action,
  previousOrderUuid: order.uuid,
  commentToFulfiller: order.commentToFulfiller,
  urgency: order.urgency,
})

/** Makes the records of test orders. */
export const Order = {
  create({ uuid, names }: Orderable): TestOrderRecord {
    return { concept: { uuid, displayName: nameOfType(names, 'SHORT') ?? nameOfType(names, 'FULLY_SPECIFIED') } }
  },
  revise: (order: TestOrderRecord): TestOrderRecord => ({ ...changeOf(order, 'REVISE'), isDiscontinued: false }),
  discontinue: (order: TestOrderRecord): TestOrderRecord => changeOf(order, 'DISCONTINUE'),
}
