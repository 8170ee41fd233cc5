import { DateUtil, type DateValue } from '../../../util/dateUtil'
import type { TableDefinition } from './schema'
import type { Sql, SqlRow, SqlValue } from './sql'

type Column<T extends TableDefinition> = keyof T['columns'] & string
type Values<T extends TableDefinition> = Readonly<Partial<Record<Column<T>, unknown>>>

const quoted = (name: string) => `"${name}"`
const list = (names: readonly string[]) => names.map(quoted).join(', ')

/** How a value of each column type is kept. Records are kept as JSON text, points in time as milliseconds. */
const encode = {
  INTEGER: value => value as SqlValue,
  STRING: value => (value === '' ? '' : String(value)),
  DATE_TIME: value => milliseconds(value as DateValue),
  OBJECT: value => JSON.stringify(value) ?? null,
  BOOLEAN: value => Number(Boolean(value)),
} satisfies Record<string, (value: unknown) => SqlValue>

const decode = {
  INTEGER: value => value,
  STRING: value => value,
  DATE_TIME: value => new Date(value as number).toISOString(),
  OBJECT: value => JSON.parse(value as string),
  BOOLEAN: value => value === 1,
} satisfies Record<string, (value: SqlValue) => unknown>

/** An unreadable date counts as none, so that a column which must hold one refuses it. */
export function milliseconds(value: DateValue): number | null {
  const time = DateUtil.parse(value)?.getTime() ?? Number.NaN
  return Number.isNaN(time) ? null : time
}

const statements = new WeakMap<TableDefinition, string>()

function upsertStatement({ columns, primaryKeyColumns, tableName }: TableDefinition): string {
  const names = Object.keys(columns)
  const changes = names.filter(name => !primaryKeyColumns.includes(name)).map(name => `${quoted(name)} = excluded.${quoted(name)}`)
  return `INSERT INTO ${tableName} (${list(names)}) VALUES (${names.map(() => '?').join(', ')})
    ON CONFLICT (${list(primaryKeyColumns)}) DO UPDATE SET ${changes.join(', ')}`
}

/** Inserts the row, or replaces every column of the one with the same primary key. */
export function upsert<T extends TableDefinition>(sql: Sql, table: T, values: Values<T>): void {
  const statement = statements.get(table) ?? upsertStatement(table)
  statements.set(table, statement)
  sql.run(
    statement,
    Object.entries(table.columns).map(([name, type]) => {
      const value = (values as Record<string, unknown>)[name]
      return value === null || value === undefined ? null : encode[type](value)
    }),
  )
}

/** The record of a row: every column that holds a value, as it was given. */
export function record<R>(table: TableDefinition, row: SqlRow): R {
  const fields = Object.entries(row).map(([name, value]) => [name, value === null ? null : decode[table.columns[name] ?? 'STRING'](value)])
  return Object.fromEntries(fields) as R
}

/** The rows that the rest of a select finds ("WHERE …"), as records. */
export function select<R>(sql: Sql, table: TableDefinition, columns: readonly string[], rest = '', values: readonly SqlValue[] = []): R[] {
  return sql.rows(`SELECT ${list(columns)} FROM ${table.tableName} ${rest}`, values).map(row => record<R>(table, row))
}
