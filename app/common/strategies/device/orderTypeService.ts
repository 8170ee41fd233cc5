import { type StoreChoice, storeOf } from '../../offline/store/storeOf'
import type { NamedRecord, Results } from '../../records/common'
import type { ReferenceRow } from '../../records/metadata'
import type { OrderTypeDomainService } from '../domainServices'
import { orderTypeUuid } from '../orderTypes'

export class OrderTypeService implements OrderTypeDomainService {
  /** Kept while the page is open, like the other reference data of its screens. */
  private stored: ReferenceRow<Results<NamedRecord>> | undefined

  constructor(private readonly services: StoreChoice) {}

  async loadAll() {
    this.stored ??= await storeOf(this.services).getReferenceData<Results<NamedRecord>>('OrderType')
    return this.stored
  }

  get orderTypes(): readonly NamedRecord[] {
    return this.stored?.data.results ?? []
  }

  getOrderTypeUuid(orderTypeName: string) {
    return orderTypeUuid(this.orderTypes, orderTypeName)
  }
}
