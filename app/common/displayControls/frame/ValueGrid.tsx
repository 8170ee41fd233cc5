// biome-ignore-all lint/suspicious/noArrayIndexKey: the rows and columns of a grid never change places.
import type { ReactNode, Ref } from 'react'
import { FixedFirstColumn } from '../../uiHelper/behaviours/FixedFirstColumn'
import { usePrinting } from './printing'

interface ValueGridProps<Row, Column> {
  corner?: ReactNode
  rows: readonly Row[]
  columns: readonly Column[]
  rowHead: (row: Row) => ReactNode
  /** Without it the grid has no heading line. */
  columnHead?: (column: Column) => ReactNode
  cell: (row: Row, column: Column) => ReactNode
  cellClass?: (row: Row, column: Column) => string | undefined
  /** The element that scrolls. */
  ref?: Ref<HTMLDivElement>
}

const COLUMNS_ON_PAPER = 8

const inSheets = <T,>(columns: readonly T[]): T[][] =>
  Array.from({ length: Math.ceil(columns.length / COLUMNS_ON_PAPER) || 1 }, (_, sheet) =>
    columns.slice(sheet * COLUMNS_ON_PAPER, (sheet + 1) * COLUMNS_ON_PAPER),
  )

const Table = <Row, Column>({
  corner,
  rows,
  columns,
  rowHead,
  columnHead,
  cell,
  cellClass,
}: ValueGridProps<Row, Column>) => (
  <table className="grid-of-values">
    {columnHead && (
      <thead>
        <tr>
          {corner ? <th scope="col">{corner}</th> : <td />}
          {columns.map((column, place) => (
            <th key={place} scope="col">
              {columnHead(column)}
            </th>
          ))}
        </tr>
      </thead>
    )}
    <tbody>
      {rows.map((row, line) => (
        <tr key={line}>
          <th scope="row">{rowHead(row)}</th>
          {columns.map((column, place) => (
            <td key={place} className={cellClass?.(row, column)}>
              {cell(row, column)}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
)

/** A table that may be wide. On the screen it scrolls beside its first column; on paper it goes on below itself. */
export function ValueGrid<Row, Column>({ ref, ...grid }: ValueGridProps<Row, Column>) {
  if (usePrinting())
    return inSheets(grid.columns).map((columns, sheet) => <Table key={sheet} {...grid} columns={columns} />)
  return (
    <FixedFirstColumn ref={ref}>
      <Table {...grid} />
    </FixedFirstColumn>
  )
}

export interface GridColumn<Row> {
  readonly head: ReactNode
  readonly cell: (row: Row) => ReactNode
}

/** The same for columns that each know their cells. The first of them heads the rows. */
export function ColumnGrid<Row>({ rows, columns }: { rows: readonly Row[]; columns: readonly GridColumn<Row>[] }) {
  const [first, ...others] = columns
  return (
    <ValueGrid
      corner={first?.head}
      rows={rows}
      rowHead={row => first?.cell(row)}
      columns={others}
      columnHead={({ head }) => head}
      cell={(row, { cell }) => cell(row)}
    />
  )
}
