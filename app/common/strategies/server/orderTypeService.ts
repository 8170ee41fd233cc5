import { hasList } from '../../page/http/answers'
import type { NamedRecord, Results } from '../../records/common'
import type { OrderTypeDomainService } from '../domainServices'
import { orderTypeUuid } from '../orderTypes'
import type { ServerServices } from './serverServices'

export class OrderTypeService implements OrderTypeDomainService {
  orderTypes: readonly NamedRecord[] = []

  constructor(private readonly services: Pick<ServerServices, 'http'>) {}

  /** Asks the server that the page came from. */
  async loadAll() {
    const params = { v: 'custom:(uuid,display,conceptClasses:(uuid,display,name))' }
    const { data } = await this.services.http.get<Results<NamedRecord>>('/openmrs/ws/rest/v1/ordertype', {
      params,
      accepts: hasList('results'),
    })
    this.orderTypes = data.results
    return this.orderTypes
  }

  getOrderTypeUuid(orderTypeName: string) {
    return orderTypeUuid(this.orderTypes, orderTypeName)
  }
}
