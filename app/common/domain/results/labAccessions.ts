/*
 * Turns the server's flat list of result lines into accessions ready for display, next to the
 * table of the same results. Lines get parsed dates, are grouped by accession and sorted oldest
 * first, because the choice of accessions counts from both ends of that order. The chosen ones are
 * then reversed, given panel headings, sorted by the catalogue and flattened. The table is trimmed
 * by its own class with the same config, and here only its orders are sorted.
 */
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import { type Catalogue, ConceptWeightBasedSorter } from '../orders/conceptWeightBasedSorter'
import { type AccessionConfig, chosenAccessions } from './accessions'
import { hasRange, TabularLabOrderResults, type TabularResult } from './tabularLabOrderResults'

interface ServerLine {
  readonly accessionUuid?: string
  readonly accessionDateTime?: DateValue
  /** Absent for a test that was ordered alone. */
  readonly panelName?: string | null
  readonly testName?: string
  readonly minNormal?: number | null
  readonly maxNormal?: number | null
  readonly [field: string]: unknown
}

/** A patient's lab results as the server hands them out. */
export interface RawLabResults {
  readonly results: readonly ServerLine[]
  readonly tabularResult: TabularResult
}

/** A test, or a panel that stands before its tests. */
export interface ResultLine {
  readonly accessionUuid?: string
  readonly accessionDateTime: Date | null
  readonly panelName?: string | null
  readonly testName?: string
  readonly isPanel: boolean
  readonly orderName?: string | null
  readonly hasRange?: boolean
  readonly tests?: readonly ResultLine[]
  readonly [field: string]: unknown
}

export interface LabResults {
  /** The newest accession first, each with its lines in the order of the catalogue. */
  readonly labAccessions: readonly (readonly ResultLine[])[]
  readonly tabular: TabularLabOrderResults
}

export const emptyLabResults = (): RawLabResults => ({
  results: [],
  tabularResult: { dates: [], orders: [], values: [] },
})

/**
 * The computed fields come after the spread, so they win over server fields of the same name.
 */
function lineOf(line: ServerLine): ResultLine {
  const { accessionDateTime, testName } = line
  return {
    ...line,
    accessionDateTime: DateUtil.parse(accessionDateTime),
    hasRange: hasRange(line),
    isPanel: false,
    orderName: testName,
  }
}

/**
 * Gathers the tests of a panel under one heading, so that the sorter places the panel as a single
 * entry. Hb alone and A and B of panel P become Hb and P, which `flat` later spreads to Hb, P, A,
 * B.
 */
function withPanels(lines: readonly ResultLine[]): ResultLine[] {
  const panels = groupBy(
    lines.filter(({ panelName }) => panelName),
    ({ panelName }) => panelName,
  )
  const headed = [...panels].map(([orderName, tests]) => ({
    accessionDateTime: tests[0]?.accessionDateTime ?? null,
    orderName,
    tests,
    isPanel: true,
  }))
  return [...lines.filter(({ panelName }) => !panelName), ...headed]
}

export function labResults(
  { results, tabularResult }: RawLabResults,
  config: AccessionConfig,
  catalogue?: Catalogue,
): LabResults {
  const sorter = new ConceptWeightBasedSorter(catalogue)
  const accessions = [...groupBy(results.map(lineOf), ({ accessionUuid }) => accessionUuid).values()]
  // The first line dates the whole accession. A null date becomes 0 and so sorts before dates
  // after 1970.
  const time = (lines: readonly ResultLine[]) => Number(lines[0]?.accessionDateTime)
  const chosen = chosenAccessions(
    accessions.sort((a, b) => time(a) - time(b)),
    config,
  )
  const flat = (lines: readonly ResultLine[]) => lines.flatMap(line => [line, ...(line.tests ?? [])])
  const tabular = new TabularLabOrderResults(tabularResult, config)
  // Cells are looked up by the index of a label and not by its place, so reordering the orders
  // leaves them valid.
  tabular.tabularResult = { ...tabular.tabularResult, orders: sorter.sortTestResults(tabular.tabularResult.orders) }
  return { labAccessions: [...chosen].reverse().map(lines => flat(sorter.sortTestResults(withPanels(lines)))), tabular }
}
