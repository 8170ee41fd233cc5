/*
 * Holds lab results as a table in which a date label and a test label together point to the values
 * of a cell. The constructor first cuts the table down to the accessions asked for, then indexes
 * the remaining values by the two label indexes. Lookups use that index, while the label getters
 * read the current `tabularResult`, which callers may replace to change the order of its labels.
 */
import { DateUtil, type DateValue } from '../../util/dates/dateUtil'
import { groupBy } from '../../util/groupBy'
import { type AccessionConfig, chosenAccessions } from './accessions'

export interface DateLabel {
  readonly index: number
  date: string | Date
}

export interface TestLabel {
  readonly index: number
  readonly testName?: string
  readonly minNormal?: number | null
  readonly maxNormal?: number | null
  readonly testUnitOfMeasurement?: string | null
}

export interface ResultValue {
  readonly dateIndex?: number
  readonly testOrderIndex?: number
  readonly result?: string | null
  readonly abnormal?: boolean
  readonly referredOut?: boolean
  readonly uploadedFileName?: string | null
  readonly accessionDateTime?: DateValue
}

export interface TabularResult {
  readonly dates: readonly DateLabel[]
  readonly orders: readonly TestLabel[]
  readonly values: readonly ResultValue[]
}

/** A bound of 0 is none. */
export const hasRange = ({ minNormal, maxNormal }: Pick<TestLabel, 'minNormal' | 'maxNormal'>): boolean =>
  Boolean(minNormal && maxNormal)

const DAY_TEXT = /^\d{2}-(Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec)-\d{4}$/
const EMPTY_CELL: readonly ResultValue[] = [{ result: ' ' }]

/** The date that a label means if it is exactly of the form "05-Mar-2016". */
function dayOf(text: string | Date): Date | undefined {
  if (typeof text !== 'string' || !DAY_TEXT.test(text)) return undefined
  const date = new Date(text.replaceAll('-', ' '))
  // A day that the month lacks can roll over into the next month: 31-Feb-2016 may become 2 March,
  // and 2 is not 31. Such a label keeps its text.
  return date.getDate() === Number(text.slice(0, 2)) ? date : undefined
}

function trimmed(table: TabularResult, config: AccessionConfig): TabularResult {
  // Without a count the table is returned as it is, including labels that have no values.
  if (!config.initialAccessionCount && !config.latestAccessionCount) return table
  // Values whose times fall within the same second count as one accession, even if their
  // milliseconds differ.
  const secondOf = ({ accessionDateTime }: ResultValue) => Math.floor(Number(DateUtil.parse(accessionDateTime)) / 1000)
  const accessions = [...groupBy(table.values, secondOf)].sort(([a], [b]) => a - b)
  const values = chosenAccessions(accessions, config).flatMap(([, ofAccession]) => ofAccession)
  const dates = new Set(values.map(({ dateIndex }) => dateIndex))
  const orders = new Set(values.map(({ testOrderIndex }) => testOrderIndex))
  return {
    values,
    dates: table.dates.filter(({ index }) => dates.has(index)),
    orders: table.orders.filter(({ index }) => orders.has(index)),
  }
}

/** A patient's lab results as a table of dates and tests. */
export class TabularLabOrderResults {
  tabularResult: TabularResult
  private readonly cells: ReadonlyMap<string, readonly ResultValue[]>

  constructor(table: TabularResult, config: AccessionConfig = {}) {
    this.tabularResult = trimmed(table, config)
    // The space keeps pairs apart: 1 and 12 give "1 12", 11 and 2 give "11 2". The map is built
    // once, so values assigned to `tabularResult` later don't reach `getResult`.
    this.cells = groupBy(this.tabularResult.values, ({ dateIndex, testOrderIndex }) => `${dateIndex} ${testOrderIndex}`)
  }

  getDateLabels(): readonly DateLabel[] {
    // Writes into the label objects of the table that was passed in. A second call changes
    // nothing, since `dayOf` skips what is already a Date.
    for (const label of this.tabularResult.dates) label.date = dayOf(label.date) ?? label.date
    return this.tabularResult.dates
  }

  getTestOrderLabels(): readonly TestLabel[] {
    return this.tabularResult.orders
  }

  hasRange(test: TestLabel): boolean {
    return hasRange(test)
  }

  hasOrders(): boolean {
    return this.tabularResult.orders.length > 0
  }

  getResult(date: Pick<DateLabel, 'index'>, test: Pick<TestLabel, 'index'>): readonly ResultValue[] {
    // The list has an entry even for an empty cell: one result whose text is a space.
    return this.cells.get(`${date.index} ${test.index}`) ?? EMPTY_CELL
  }

  hasUploadedFiles(date: Pick<DateLabel, 'index'>, test: Pick<TestLabel, 'index'>): boolean {
    return this.getResult(date, test).some(({ uploadedFileName }) => uploadedFileName)
  }
}
