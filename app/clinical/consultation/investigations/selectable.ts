import { makeObservable, observableRef } from 'mobx'
import { model } from '../../../common/page/model'
import type { CatalogueEntry } from './conceptsMappers'

/** A test or a panel of the picker. It is selected as long as anything selects it: itself, or one of its panels. */
export class Selectable {
  private sources: readonly Selectable[] = []

  constructor(
    readonly entry: CatalogueEntry,
    private readonly children: Selectable[] = [],
    private readonly onSelectionChange?: (changed: Selectable) => void,
  ) {
    makeObservable<Selectable, 'sources'>(this, { sources: observableRef })
  }

  get uuid(): string {
    return this.entry.uuid
  }

  get name(): string {
    return this.entry.name
  }

  isSelected(): boolean {
    return this.sources.length > 0
  }

  isSelectedFromSelf(): boolean {
    return this.sources.includes(this)
  }

  isSelectedFromOtherSource(): boolean {
    return this.isSelected() && !this.isSelectedFromSelf()
  }

  /** A panel takes the place of its tests' own selections. */
  select(source: Selectable = this): void {
    if (this.sources.includes(source)) return
    this.sources = [...this.sources, source]
    for (const child of this.children) {
      child.unselect()
      child.select(source)
    }
    this.onSelectionChange?.(this)
  }

  unselect(source: Selectable = this): void {
    if (!this.sources.includes(source)) return
    this.sources = this.sources.filter(other => other !== source)
    for (const child of this.children) child.unselect(source)
    this.onSelectionChange?.(this)
  }

  toggle(source: Selectable = this): void {
    if (this.isSelected()) this.unselect(source)
    else this.select(source)
  }

  addChild(child: Selectable): void {
    this.children.push(child)
  }

  getChildrenCount(): number {
    return this.children.length
  }
}

/** The tests of one department, or of one category of investigations. */
export class Category {
  filteredTests: readonly Selectable[]

  constructor(
    readonly name: string,
    readonly tests: readonly Selectable[],
  ) {
    this.filteredTests = tests
    model(this)
  }

  filter(passes: (test: Selectable) => boolean): void {
    this.filteredTests = this.tests.filter(passes)
  }

  hasTests(): boolean {
    return this.filteredTests.length > 0
  }
}
