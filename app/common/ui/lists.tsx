import type { ComponentProps, Key, ReactNode } from 'react'
import { classNames } from './classNames'
import { Icon } from './Icon'

export interface Column<Row> {
  readonly key: string
  readonly head: ReactNode
  readonly cell: (row: Row) => ReactNode
  /** Numbers stand at the right. */
  readonly right?: boolean
}

interface TableProps<Row> {
  caption?: ReactNode
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row) => Key
}

/** A table that scrolls sideways inside its place when it is too wide. */
export function Table<Row>({ caption, columns, rows, rowKey }: TableProps<Row>) {
  const sideClass = (column: Column<Row>) => (column.right ? 'r num' : undefined)
  return (
    <div className="scroll">
      <table>
        {caption && <caption>{caption}</caption>}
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

/** Holds `Row`s. What is out of sight costs next to nothing. */
export function Rows({ className, ...attributes }: ComponentProps<'ul'>) {
  return <ul {...attributes} className={classNames('rows', className)} />
}

interface RowProps {
  /** A photo or a sign before the text. */
  start?: ReactNode
  title: ReactNode
  note?: ReactNode
  end?: ReactNode
  href?: string
  onClick?: () => void
}

/** One record in a list: the whole row opens it. */
export function Row({ start, title, note, end, href, onClick }: RowProps) {
  const content = (
    <>
      {start}
      <span className="text">
        <strong>{title}</strong>
        {note && (
          <>
            <br />
            <span className="soft">{note}</span>
          </>
        )}
      </span>
      {end}
    </>
  )
  return (
    <li>
      {href === undefined ? (
        <button type="button" onClick={onClick}>
          {content}
        </button>
      ) : (
        <a href={href} onClick={onClick}>
          {content}
        </a>
      )}
    </li>
  )
}

interface TileProps extends ComponentProps<'a'> {
  icon?: string
  label: ReactNode
  note?: ReactNode
}

/** Holds `Tile`s. */
export const Tiles = ({ children }: { children: ReactNode }) => <ul className="tiles">{children}</ul>

/** A large button that leads to another part of the app. */
export function Tile({ icon, label, note, ...attributes }: TileProps) {
  return (
    <li>
      <a {...attributes} className="card tile">
        {icon && <Icon name={icon} />}
        {label}
        {note && <span className="soft">{note}</span>}
      </a>
    </li>
  )
}
