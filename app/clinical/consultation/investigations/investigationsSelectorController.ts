import { orderTest, type TestOrder, withdrawTest } from '../../../common/domain/consultation/testOrder'
import { model } from '../../../common/page/model'
import { groupBy } from '../../../common/util/groupBy'
import type { CatalogueEntry, Kind } from './conceptsMappers'
import { Category, Selectable } from './selectable'

interface Columns {
  readonly filterColumn: 'sample' | 'type'
  readonly categoryColumn: 'department' | 'category'
}

/** One catalogue, by filter, panel and category. What is selected in it stands in the given orders. */
export class InvestigationsSelectorController {
  readonly selectableTests: readonly Selectable[]
  readonly selectablePanels: readonly Selectable[]
  readonly categories: readonly Category[]
  readonly filters: readonly Kind[]
  currentFilter: Kind | undefined = undefined
  private isFollowing = false

  constructor(
    tests: readonly CatalogueEntry[],
    private readonly columns: Columns,
    private readonly orders: TestOrder[],
    /** Their identifiers by name. */
    private readonly orderTypes: Readonly<Record<string, string>> = {},
  ) {
    const categoryOf = ({ entry }: Selectable) => entry[columns.categoryColumn]?.name ?? 'Other'
    this.selectableTests = tests.map(test => this.selectable(test))
    this.selectablePanels = this.panelsOf(this.selectableTests)
    this.categories = [...groupBy(this.selectableTests, categoryOf)].map(([name, own]) => new Category(name, own))
    this.filters = [...new Set(tests.flatMap(test => test[columns.filterColumn] ?? []))]
    // Panels come first, or they would take the selection from tests that are ordered beside them.
    for (const each of this.allSelectables())
      if (orders.some(order => order.isStanding && order.concept.uuid === each.uuid)) each.select()
    this.isFollowing = true
    model(this, { columns: false, orders: false, orderTypes: false, isFollowing: false })
  }

  get filteredPanels(): Selectable[] {
    return this.selectablePanels.filter(panel => this.passes(panel))
  }

  allSelectables(): Selectable[] {
    return [...this.selectablePanels, ...this.selectableTests]
  }

  /** Each concept once. */
  selctedSelectables(): Selectable[] {
    const selected = this.allSelectables().filter(each => each.isSelectedFromSelf())
    return selected.filter((each, index) => selected.findIndex(({ uuid }) => uuid === each.uuid) === index)
  }

  hasTests(): boolean {
    return this.selectableTests.length > 0
  }

  filterBy(filter?: Kind): void {
    this.currentFilter = filter
    for (const category of this.categories) category.filter(test => this.passes(test))
  }

  showAll(): void {
    this.filterBy()
  }

  hasFilter(): boolean {
    return this.currentFilter !== undefined
  }

  isFilteredBy(filter: Kind): boolean {
    return this.currentFilter === filter
  }

  private passes({ entry }: Selectable): boolean {
    return !this.currentFilter || entry[this.columns.filterColumn] === this.currentFilter
  }

  private selectable(entry: CatalogueEntry): Selectable {
    return new Selectable(entry, [], changed => this.follow(changed))
  }

  /** Panels of one name are one panel. */
  private panelsOf(tests: readonly Selectable[]): Selectable[] {
    const panels = new Map<string, Selectable>()
    for (const test of tests)
      for (const entry of test.entry.panels ?? []) {
        const panel = panels.get(entry.name) ?? this.selectable(entry)
        panel.addChild(test)
        panels.set(entry.name, panel)
      }
    return [...panels.values()]
  }

  /** A test that stands under two types is one order. */
  private follow(changed: Selectable): void {
    if (!this.isFollowing) return
    const { name, uuid } = changed
    const isOrdered = changed.isSelectedFromSelf()
    const orderTypeUuid = this.orderTypes[changed.entry.orderTypeName]
    if (isOrdered) orderTest(this.orders, { concept: { uuid, name }, orderTypeUuid })
    else withdrawTest(this.orders, uuid)
    for (const twin of this.selectableTests.filter(other => other !== changed && other.uuid === uuid))
      if (isOrdered) twin.select()
      else twin.unselect()
  }
}
