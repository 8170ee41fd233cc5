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

/** Makes the records of test orders. */
export const Order = {
  create({ uuid, names }: Orderable): TestOrderRecord {
    const named = (type: string) => names.find(({ conceptNameType }) => conceptNameType === type)?.name
    return { concept: { uuid, displayName: named('SHORT') ?? named('FULLY_SPECIFIED') } }
  },
  revise: (order: TestOrderRecord): TestOrderRecord => ({ ...changeOf(order, 'REVISE'), isDiscontinued: false }),
  discontinue: (order: TestOrderRecord): TestOrderRecord => changeOf(order, 'DISCONTINUE'),
}
