import type { ComponentProps, Key, ReactNode } from 'react'
import { Icon } from './Icon'

export interface Column<Row> {
  readonly key: string
  readonly head: ReactNode
  readonly cell: (row: Row) => ReactNode
  /** Numbers stand at the right. */
  readonly right?: boolean
}

interface TableProps<Row> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row) => Key
}

/** A table that scrolls sideways inside its place when it is too wide. */
export function Table<Row>({ columns, rows, rowKey }: TableProps<Row>) {
  const sideClass = (column: Column<Row>) => (column.right ? 'r num' : undefined)
  return (
    <div className="scroll">
      <table>
        <thead>
          <tr>
            {columns.map(column => (
              <th key={column.key} scope="col" className={sideClass(column)}>
                {column.head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(row => (
            <tr key={rowKey(row)}>
              {columns.map(column => (
                <td key={column.key} className={sideClass(column)}>
                  {column.cell(row)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

interface TileProps extends ComponentProps<'a'> {
  icon?: string
  label: ReactNode
}

/** Holds `Tile`s. */
export const Tiles = ({ children }: { children: ReactNode }) => <ul className="tiles">{children}</ul>

/** A large button that leads to another part of the app. */
export function Tile({ icon, label, ...attributes }: TileProps) {
  return (
    <li>
      <a {...attributes} className="card tile">
        {icon && <Icon name={icon} />}
        {label}
      </a>
    </li>
  )
}
