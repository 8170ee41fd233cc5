import initSqlite from '@sqlite.org/sqlite-wasm'
import { Databases } from './databases'
import { WasmSql } from './wasmSql'

/** Databases that are gone when the program ends: for tests and for the tablets of the sandbox. */
export async function memoryDatabases(): Promise<Databases> {
  const sqlite = await initSqlite()
  return new Databases(() => new WasmSql(sqlite, new sqlite.oo1.DB(':memory:')))
}
