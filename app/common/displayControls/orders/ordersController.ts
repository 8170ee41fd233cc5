import type { Titled } from '../../i18n/titleTranslate'
import { Load } from '../../page/load/load'
import { placeOf } from '../../util/settingPlaces'
import type { Uses } from '../frame/services'
import { sameName } from '../observation/displayEntries'
import type { ObservationConfig } from '../observation/observationController'
import type { FulfilledOrder, OrderService } from './orderService'

export interface OrdersConfig extends ObservationConfig {
  readonly showHeader?: boolean | null
  /** With the places "{{patientID}}" and "{{orderNumber}}". */
  readonly pacsImageUrl?: string
}

export interface OrdersInputs {
  readonly patient: { readonly uuid: string; readonly identifier?: string | null }
  readonly section: Titled & { readonly expandedViewConfig?: OrdersConfig }
  readonly orderType?: string
  readonly config?: OrdersConfig | null
  readonly orderUuid?: string
  readonly visitUuid?: string
  readonly isOnDashboard?: boolean
}

export type OrderSources = Uses<'configFaults' | 'orderTypeService'> & { readonly orderService: OrderService }

/** What an order is of. */
const namesOf = (orders: readonly FulfilledOrder[] = []) => orders.map(({ concept }) => concept.name)

export const orderedConcepts = ({ config }: OrdersInputs, orders: () => readonly FulfilledOrder[] | undefined) => ({
  settings: config?.conceptNames,
  unanswered: () =>
    (config?.conceptNames ?? []).filter(name => !namesOf(orders()).some(ordered => sameName(ordered, name))),
})

export async function ordersOf({ configFaults, orderService, orderTypeService }: OrderSources, inputs: OrdersInputs) {
  const { patient, section, orderType = '', config, orderUuid, visitUuid } = inputs
  const { conceptNames, numberOfVisits, obsIgnoreList } = config ?? {}
  const orderTypeUuid = orderTypeService.getOrderTypeUuid(orderType)
  // The server would answer orders of all types.
  if (orderType && !orderTypeUuid && orderTypeService.orderTypes.length)
    configFaults.refuse(`There is no order type "${orderType}"`, `${placeOf(section) ?? 'the configuration'}.orderType`)
  const range = { patientUuid: patient.uuid, numberOfVisits, visitUuid, orderUuid }
  const { data } = await orderService.getOrders({
    ...range,
    orderTypeUuid,
    conceptNames,
    obsIgnoreList,
    includeObs: true,
  })
  return data
}

export class OrdersController {
  /** Without headings an order is nothing but its observations. */
  readonly orders = new Load(async () =>
    (await ordersOf(this.services, this.inputs)).filter(
      order => this.showsHeadings || order.zanvikObservations?.length,
    ),
  )

  constructor(
    private readonly services: OrderSources,
    readonly inputs: OrdersInputs,
  ) {}

  get showsHeadings(): boolean {
    return this.inputs.config?.showHeader ?? true
  }
}
