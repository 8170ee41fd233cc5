/** A concept set whose members stand in the order in which the hospital lists them. */
export interface Catalogue {
  readonly setMembers: readonly { readonly name: { readonly name: string } }[]
}

interface TestLine {
  readonly orderName?: string | null
  readonly testName?: string
  readonly isPanel?: boolean
  readonly tests?: readonly TestLine[]
}

type Weighed = { sortWeight?: number }

/** The weight of what the catalogue doesn't name. */
const LAST = 999

/** Puts things into the order in which a concept set lists them. */
export class ConceptWeightBasedSorter {
  private readonly weights = new Map<unknown, number>()

  constructor(allTestAndPanels?: Catalogue | null) {
    for (const [position, { name }] of (allTestAndPanels?.setMembers ?? []).entries()) {
      if (!this.weights.has(name.name)) this.weights.set(name.name, position)
    }
  }

  /** Writes the weight onto each item. Items of equal weight keep their order. */
  private order<T extends object>(items: readonly T[], nameOf: (item: T) => unknown): T[] {
    const weightOf = (item: T) => (item as Weighed).sortWeight ?? LAST
    for (const item of items) Object.assign(item, { sortWeight: this.weights.get(nameOf(item)) ?? LAST })
    return [...items].sort((a, b) => weightOf(a) - weightOf(b))
  }

  sort<T extends { readonly concept: { readonly name?: unknown } }>(
    holders: readonly T[] | null | undefined,
    nameToSort?: (holder: T) => unknown,
  ): T[] {
    return this.order(holders ?? [], nameToSort ?? (({ concept }) => concept.name))
  }

  /** Lines of lab results, the tests of each panel included. */
  sortTestResults<T extends TestLine>(lines: readonly T[] | null | undefined): T[] {
    for (const line of lines ?? []) {
      if (line.isPanel) Object.assign(line, { tests: this.order(line.tests ?? [], ({ testName }) => testName) })
    }
    return this.order(lines ?? [], ({ orderName, testName }) => orderName || testName)
  }
}
