export type SqlValue = string | number | null
export type SqlRow = Record<string, SqlValue>

/**
 * What the store asks of its database engine. Everything is synchronous; statements with the same text are prepared
 * once.
 */
export interface Sql {
  run(statement: string, values?: readonly SqlValue[]): void
  rows(statement: string, values?: readonly SqlValue[]): SqlRow[]
  /** Reads row by row until `visit` answers false. */
  walk(statement: string, values: readonly SqlValue[], visit: (row: SqlRow) => boolean): void
  /** All or nothing. A transaction inside another belongs to the outer one. */
  transaction<T>(work: () => T): T
  /** Has a step carried out when the transaction's work is done: once, however often it is given. */
  beforeCommit(step: (sql: Sql) => void): void
  close(): void
}
