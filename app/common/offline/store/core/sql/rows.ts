import { DateUtil, type DateValue } from '../../../../util/dates/dateUtil'
import type { ColumnType, TableDefinition } from '../schema/definitions'
import type { Sql, SqlRow, SqlValue } from './sql'

type Column<T extends TableDefinition> = keyof T['columns'] & string

/** For a LIMIT that is to let every row through. */
export const NO_LIMIT = -1

export const columnList = (names: readonly string[]) => names.map(name => `"${name}"`).join(', ')

/** An unreadable date counts as none, so that a column which must hold one refuses it. */
export function milliseconds(value: unknown): number | null {
  const time = typeof value === 'number' ? value : (DateUtil.parse(value as DateValue)?.getTime() ?? Number.NaN)
  return Number.isNaN(time) ? null : time
}

function asBase64(buffer: ArrayBuffer): string {
  return btoa(Array.from(new Uint8Array(buffer), byte => String.fromCharCode(byte)).join(''))
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0)).buffer

/** How a value of each column type is kept: records as JSON text, points in time as milliseconds, bytes as Base64. */
const KEPT: Readonly<Record<ColumnType, { write(value: unknown): SqlValue; read(value: string | number): unknown }>> = {
  INTEGER: { write: Number, read: Number },
  STRING: { write: String, read: String },
  DATE_TIME: { write: milliseconds, read: time => new Date(time).toISOString() },
  OBJECT: { write: value => JSON.stringify(value), read: text => JSON.parse(String(text)) },
  ARRAY_BUFFER: { write: value => asBase64(value as ArrayBuffer), read: text => fromBase64(String(text)) },
  BOOLEAN: { write: value => (value ? 1 : 0), read: Boolean },
}

interface Upsert {
  readonly statement: string
  readonly columns: readonly (readonly [string, ColumnType])[]
}

const upserts = new Map<TableDefinition, Upsert>()

function makeUpsert(table: TableDefinition): Upsert {
  const { columns, primaryKeyColumns, tableName } = table
  const names = Object.keys(columns)
  const changes = names.filter(name => !primaryKeyColumns.includes(name)).map(name => `"${name}" = excluded."${name}"`)
  const statement = `INSERT INTO ${tableName} (${columnList(names)}) VALUES (${names.map(() => '?').join(', ')})
    ON CONFLICT (${columnList(primaryKeyColumns)}) DO UPDATE SET ${changes.join(', ')}`
  const made = { statement, columns: Object.entries(columns) }
  upserts.set(table, made)
  return made
}

/** Inserts the row, or replaces every column of the one with the same primary key. */
export function upsert<T extends TableDefinition>(
  sql: Sql,
  table: T,
  row: Readonly<Partial<Record<Column<T>, unknown>>>,
): void {
  const { statement, columns } = upserts.get(table) ?? makeUpsert(table)
  const values = columns.map(([name, type]) => {
    const value = row[name as Column<T>]
    return value === null || value === undefined ? null : KEPT[type].write(value)
  })
  sql.run(statement, values)
}

function asRecord(table: TableDefinition, row: SqlRow): unknown {
  const fields = Object.entries(row).map(([name, value]) => [
    name,
    value === null ? null : KEPT[table.columns[name] ?? 'STRING'].read(value),
  ])
  return Object.fromEntries(fields)
}

/** These columns of the rows that the rest of a select finds ("WHERE …"), with their values as they were written. */
export function select<R>(
  sql: Sql,
  table: TableDefinition,
  columns: readonly (keyof R & string)[],
  rest = '',
  values: readonly SqlValue[] = [],
): R[] {
  return sql
    .rows(`SELECT ${columnList(columns)} FROM ${table.tableName} ${rest}`, values)
    .map(row => asRecord(table, row) as R)
}
