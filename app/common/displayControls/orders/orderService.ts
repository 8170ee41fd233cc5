import { isList } from '../../page/http/answers'
import type { NamedRecord } from '../../records/common'
import type { ObservationRecord } from '../../records/encounter'
import type { DateValue } from '../../util/dates/dateUtil'
import type { Uses } from '../frame/services'

interface OrderQuery {
  readonly patientUuid: string
  readonly orderTypeUuid?: string
  readonly conceptNames?: readonly string[]
  readonly includeObs?: boolean
  readonly numberOfVisits?: number
  readonly obsIgnoreList?: readonly string[]
  readonly visitUuid?: string
  readonly orderUuid?: string
  readonly locationUuids?: readonly string[]
}

/** An order with the observations that fulfil it. */
export interface FulfilledOrder {
  readonly concept: NamedRecord & { readonly shortName?: string | null }
  readonly orderNumber: string
  readonly orderDate?: DateValue
  readonly provider?: string
  readonly hasObservations?: boolean
  readonly zanvikObservations?: readonly ObservationRecord[] | null
}

/** Known to the server only. */
export class OrderService {
  constructor(private readonly services: Uses<'constants' | 'http'>) {}

  getOrders({ conceptNames, numberOfVisits, ...query }: OrderQuery) {
    const params = { ...query, concept: conceptNames, numberOfVisits: query.locationUuids?.length ? 0 : numberOfVisits }
    return this.services.http.get<readonly FulfilledOrder[]>(this.services.constants.zanvikOrderUrl, {
      params,
      accepts: isList,
    })
  }
}
