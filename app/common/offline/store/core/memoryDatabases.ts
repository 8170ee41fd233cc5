import initSqlite, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { Databases } from './databases'
import { WasmSql } from './sql/wasmSql'

let loading: Promise<Sqlite3Static> | undefined

/** Databases that are gone when the program ends: for tests and for the tablets of the sandbox. */
export async function memoryDatabases(): Promise<Databases> {
  loading ??= initSqlite()
  const sqlite = await loading
  return new Databases(() => new WasmSql(sqlite, new sqlite.oo1.DB(':memory:')))
}
