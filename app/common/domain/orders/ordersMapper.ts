import type { DrugOrderRecord, EncounterTransaction, ObservationRecord, TestOrderRecord } from '../../records/encounter'
import { compareValues } from '../../util/compareValues'
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import { type Catalogue, ConceptWeightBasedSorter } from './conceptWeightBasedSorter'
import { OrderObservationsMapper } from './orderObservationsMapper'
import { ResultGrouper } from './resultGrouper'

/** An order of a saved encounter with what the lists show beside it. */
export type MappedOrder = (TestOrderRecord | DrugOrderRecord) & {
  readonly concept: { readonly name?: unknown }
  readonly observations?: readonly ObservationRecord[]
}

export class OrdersMapper {
  constructor(private readonly nameToSort?: (order: MappedOrder) => unknown) {}

  /**
   * The orders of all given encounters with their results, in the order of the catalogue. Changes the given records in
   * place.
   */
  map(
    encounters: readonly EncounterTransaction[],
    ordersName: 'orders' | 'drugOrders',
    allTestAndPanels?: Catalogue,
  ): MappedOrder[] {
    const sorter = new ConceptWeightBasedSorter(allTestAndPanels)
    const orders = encounters.flatMap(encounter => this.stamped(encounter, ordersName)).filter(({ voided }) => !voided)
    new OrderObservationsMapper().map(
      encounters.flatMap(({ observations }) => observations ?? []),
      orders,
    )
    for (const observation of orders.flatMap(order => order.observations ?? []))
      Object.assign(observation, { groupMembers: sorter.sort(observation.groupMembers) })
    return sorter.sort(orders, this.nameToSort)
  }

  private stamped(encounter: EncounterTransaction, ordersName: 'orders' | 'drugOrders'): MappedOrder[] {
    const { encounterUuid, visitUuid, providers } = encounter
    const origin = { provider: providers?.[0], accessionUuid: encounterUuid, encounterUuid, visitUuid }
    return ((encounter[ordersName] ?? []) as readonly MappedOrder[]).map(order => Object.assign(order, origin))
  }

  /** By the day on which the orders start, newest first, or by the value of any other field. */
  group(orders: readonly MappedOrder[], groupingParameter = 'date'): Record<string, unknown>[] {
    if (groupingParameter !== 'date')
      return new ResultGrouper().group(orders, order => order[groupingParameter], 'orders', groupingParameter)
    const days = groupBy(orders, ({ startDate, effectiveStartDate }) =>
      DateUtil.getDateWithoutHours((startDate || effectiveStartDate) as DateValue),
    )
    return [...days]
      .sort(([a], [b]) => b - a)
      .map(([day, ofDay]) => ({
        date: new Date(day),
        orders: [...ofDay].sort((a, b) => compareValues(String(a.orderNumber), String(b.orderNumber))),
      }))
  }

  create(
    encounters: readonly EncounterTransaction[],
    ordersName: 'orders' | 'drugOrders',
    filterFunction?: ((order: MappedOrder) => unknown) | null,
    groupingParameter?: string,
    allTestAndPanels?: Catalogue,
  ): Record<string, unknown>[] {
    const orders = this.map(encounters, ordersName, allTestAndPanels)
    return this.group(filterFunction ? orders.filter(filterFunction) : orders, groupingParameter)
  }
}
