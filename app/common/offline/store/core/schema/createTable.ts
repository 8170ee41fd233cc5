/*
 * Turns a table definition into CREATE statements and runs them, the table before its indexes.
 * Nothing checks for an existing table, so a second run for the same one fails.
 */
import { columnList } from '../sql/rows'
import type { Sql } from '../sql/sql'
import type { TableDefinition } from './definitions'

const COLUMN_TYPES = {
  INTEGER: 'INTEGER',
  STRING: 'TEXT',
  DATE_TIME: 'INTEGER',
  OBJECT: 'TEXT',
  ARRAY_BUFFER: 'TEXT',
  BOOLEAN: 'INTEGER',
}

export function createTable(sql: Sql, table: TableDefinition): void {
  const { tableName, nullableColumns = [], primaryKeyColumns, autoIncrement, uniqueKeyColumns, indexes = [] } = table
  const columns = Object.entries(table.columns).map(
    ([name, type]) => `"${name}" ${COLUMN_TYPES[type]}${nullableColumns.includes(name) ? '' : ' NOT NULL'}`,
  )
  // SQLite accepts AUTOINCREMENT only on a single INTEGER key column.
  const key = `${columnList(primaryKeyColumns)}${autoIncrement ? ' AUTOINCREMENT' : ''}`
  sql.run(`CREATE TABLE ${tableName} (${columns.join(', ')}, PRIMARY KEY (${key}))`)
  // The name is made of the columns alone, and index names are shared by a whole database, so two
  // tables with the same unique columns would clash.
  if (uniqueKeyColumns)
    sql.run(`CREATE UNIQUE INDEX uKey${uniqueKeyColumns.join('')} ON ${tableName} (${columnList(uniqueKeyColumns)})`)
  for (const { indexName, columnNames } of indexes)
    sql.run(`CREATE INDEX ${indexName} ON ${tableName} (${columnList(columnNames)})`)
}
