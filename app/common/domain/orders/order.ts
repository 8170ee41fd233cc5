import type { TestOrderRecord } from '../../records/encounter'

interface Orderable {
  readonly uuid: string
  readonly names: readonly { readonly name: string; readonly conceptNameType?: string | null }[]
}

/** A change of an order that the server has: it takes over the note and the urgency. */
const changeOf = (order: TestOrderRecord, action: 'REVISE' | 'DISCONTINUE'): TestOrderRecord => ({
  concept: order.concept,
  action,
  previousOrderUuid: order.uuid,
  commentToFulfiller: order.commentToFulfiller,
  urgency: order.urgency,
})

/** A test order with everything that its data say, and the ways to make the records of one. */
export class Order {
  declare readonly concept: TestOrderRecord['concept']
  readonly [field: string]: unknown

  constructor(data: TestOrderRecord) {
    Object.assign(this, data)
  }

  static create({ uuid, names }: Orderable): TestOrderRecord {
    const named = (type: string) => names.find(({ conceptNameType }) => conceptNameType === type)?.name
    return { concept: { uuid, displayName: named('SHORT') ?? named('FULLY_SPECIFIED') } }
  }

  static revise(order: TestOrderRecord): TestOrderRecord {
    return { ...changeOf(order, 'REVISE'), isDiscontinued: false }
  }

  static discontinue(order: TestOrderRecord): TestOrderRecord {
    return changeOf(order, 'DISCONTINUE')
  }
}
