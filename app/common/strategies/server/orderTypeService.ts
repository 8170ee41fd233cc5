import { hasList } from '../../page/http/answers'
import type { NamedRecord, Results } from '../../records/common'
import type { OrderTypeDomainService } from '../domainServices'
import { orderTypeUuid } from '../orderTypes'
import { RememberedAnswers } from '../rememberedAnswers'
import type { ServerServices } from './serverServices'

export class OrderTypeService implements OrderTypeDomainService {
  orderTypes: readonly NamedRecord[] = []

  private readonly remembered: RememberedAnswers

  constructor(services: Pick<ServerServices, 'http'>) {
    this.remembered = new RememberedAnswers(services)
  }

  /** Asks the server that the page came from, once: every patient who is opened needs them. */
  async loadAll() {
    const params = { v: 'custom:(uuid,display,conceptClasses:(uuid,display,name))' }
    const { data } = await this.remembered.get<Results<NamedRecord>>('/openmrs/ws/rest/v1/ordertype', {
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
