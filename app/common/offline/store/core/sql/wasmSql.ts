import type { Database, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { noRoomLeft, StoreFailure } from '../storeFailure'
import type { Sql, SqlRow, SqlValue } from './sql'
import { TextDesk, WasmStatement } from './wasmStatement'

/** A database of SQLite as it is compiled for the browser; it runs in Node.js too. */
export class WasmSql implements Sql {
  private readonly statements = new Map<string, WasmStatement>()
  private readonly desk: TextDesk
  private readonly lastSteps = new Set<(sql: Sql) => void>()
  private inTransaction = false

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly database: Database,
  ) {
    this.desk = new TextDesk(sqlite)
  }

  run(text: string, values: readonly SqlValue[] = []): void {
    this.walk(text, values, () => true)
  }

  rows(text: string, values: readonly SqlValue[] = []): SqlRow[] {
    const rows: SqlRow[] = []
    this.walk(text, values, row => rows.push(row) > 0)
    return rows
  }

  walk(text: string, values: readonly SqlValue[], visit: (row: SqlRow) => boolean): void {
    const statement = this.prepare(text)
    try {
      this.check(statement.bind(values))
      for (let more = statement.step(); more; more = statement.step()) {
        if (more !== true) this.check(more)
        if (!visit(statement.row())) return
      }
    } finally {
      statement.reset()
    }
  }

  private prepare(text: string): WasmStatement {
    const known = this.statements.get(text)
    if (known) return known
    const statement = new WasmStatement(this.sqlite, this.database.prepare(text), this.desk)
    this.statements.set(text, statement)
    return statement
  }

  transaction<T>(work: () => T): T {
    if (this.inTransaction) return work()
    this.run('BEGIN')
    this.inTransaction = true
    try {
      const answer = work()
      for (const step of this.lastSteps) step(this)
      this.run('COMMIT')
      return answer
    } catch (failure) {
      // After some failures, a full disk among them, SQLite has taken everything back by itself.
      if (!this.sqlite.capi.sqlite3_get_autocommit(this.database)) this.run('ROLLBACK')
      throw failure
    } finally {
      this.inTransaction = false
      this.lastSteps.clear()
    }
  }

  beforeCommit(step: (sql: Sql) => void): void {
    this.transaction(() => this.lastSteps.add(step))
  }

  close(): void {
    for (const statement of this.statements.values()) statement.finalize()
    this.statements.clear()
    this.desk.clear()
    this.database.close()
  }

  private check(result: number): void {
    if (!result) return
    const { SQLITE_CONSTRAINT, SQLITE_FULL, sqlite3_errmsg } = this.sqlite.capi
    const kind = result & 0xff
    if (kind === SQLITE_FULL) throw noRoomLeft()
    throw new StoreFailure(kind === SQLITE_CONSTRAINT ? 'refused' : 'failed', sqlite3_errmsg(this.database))
  }
}
