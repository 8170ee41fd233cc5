import { groupBy } from '../../util/groupBy'

export class ResultGrouper {
  /**
   * One record for each key, in the order in which the keys first occur, holding the key as text and the items under
   * the given names.
   */
  group<T>(
    items: readonly T[],
    keyOf: (item: T) => unknown,
    nameForGroupedValue = 'values',
    nameForKey = 'key',
  ): Record<string, unknown>[] {
    const groups = groupBy(items, item => String(keyOf(item)))
    return [...groups].map(([key, values]) => ({ [nameForKey]: key, [nameForGroupedValue]: values }))
  }
}
