/*
 * Keeps the order types that `loadAll` read from the device's store, for `getOrderTypeUuid` to
 * look up by name; until that has finished, the lookup works on an empty list.
 */
import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { NamedRecord, Results } from '../../records/common'
import type { OrderTypeDomainService } from '../domainServices'
import { orderTypeUuid } from '../orderTypes'

export class OrderTypeService implements OrderTypeDomainService {
  orderTypes: readonly NamedRecord[] = []

  constructor(private readonly services: StoreChoice) {}

  async loadAll() {
    const stored = await storeOf(this.services).getReferenceData<Results<NamedRecord>>('OrderType')
    this.orderTypes = stored?.data.results ?? []
    return stored
  }

  getOrderTypeUuid(orderTypeName: string) {
    return orderTypeUuid(this.orderTypes, orderTypeName)
  }
}
