import type { PreparedStatement, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { SqlRow, SqlValue } from './sql'

/** Functions of the compiled SQLite. A pointer is a number. */
interface Exports {
  sqlite3_bind_null(statement: number, index: number): number
  sqlite3_bind_int(statement: number, index: number, value: number): number
  sqlite3_bind_int64(statement: number, index: number, value: bigint): number
  sqlite3_bind_double(statement: number, index: number, value: number): number
  sqlite3_bind_text(statement: number, index: number, text: number, bytes: number, destructor: number): number
  sqlite3_step(statement: number): number
  sqlite3_reset(statement: number): number
  sqlite3_column_type(statement: number, index: number): number
  sqlite3_column_double(statement: number, index: number): number
  sqlite3_column_text(statement: number, index: number): number
  sqlite3_column_bytes(statement: number, index: number): number
}

const ROW = 100
const DONE = 101
const TEXT = 3
const NULL = 5
/** Tells SQLite to copy a text before the call ends. */
const COPY = -1

const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { ignoreBOM: true })

/** Where texts stand on their way into SQLite, one after another. */
export class TextDesk {
  private size = 0
  private pointer = 0

  constructor(private readonly sqlite: Sqlite3Static) {}

  /** The text stays there until the next one is put. */
  put(text: string): { readonly pointer: number; readonly bytes: number } {
    const most = text.length * 3
    // The empty text needs a place too: without one SQLite would take it for no value.
    if (most >= this.size) {
      const size = Math.max(most, 2 * this.size, 65_536)
      this.pointer = this.sqlite.wasm.realloc(this.pointer, size)
      this.size = size
    }
    const { written } = encoder.encodeInto(
      text,
      this.sqlite.wasm.heap8u().subarray(this.pointer, this.pointer + this.size),
    )
    return { pointer: this.pointer, bytes: written }
  }

  clear(): void {
    this.sqlite.wasm.dealloc(this.pointer)
    this.pointer = this.size = 0
  }
}

/**
 * A prepared statement that talks to the compiled functions directly. The package's own wrapper of each call takes
 * several times as long as SQLite does for the small rows that the store is made of.
 */
export class WasmStatement {
  private readonly functions: Exports
  private readonly pointer: number
  private readonly columns: readonly string[]

  constructor(
    private readonly sqlite: Sqlite3Static,
    private readonly statement: PreparedStatement,
    private readonly desk: TextDesk,
  ) {
    this.functions = sqlite.wasm.exports
    this.pointer = Number(statement.pointer)
    this.columns = statement.columnCount ? statement.getColumnNames() : []
  }

  /** Gives every parameter its value; answers SQLite's result. */
  bind(values: readonly SqlValue[]): number {
    for (let index = 0; index < values.length; index++) {
      const result = this.bindOne(index + 1, values[index] ?? null)
      if (result) return result
    }
    return 0
  }

  private bindOne(index: number, value: SqlValue): number {
    const { functions, pointer } = this
    if (value === null) return functions.sqlite3_bind_null(pointer, index)
    if (typeof value === 'string') {
      const text = this.desk.put(value)
      return functions.sqlite3_bind_text(pointer, index, text.pointer, text.bytes, COPY)
    }
    if ((value | 0) === value) return functions.sqlite3_bind_int(pointer, index, value)
    if (Number.isSafeInteger(value)) return functions.sqlite3_bind_int64(pointer, index, BigInt(value))
    return functions.sqlite3_bind_double(pointer, index, value)
  }

  /** True when there is a row, false at the end, else SQLite's result. */
  step(): boolean | number {
    const result = this.functions.sqlite3_step(this.pointer)
    return result === ROW || (result === DONE ? false : result)
  }

  row(): SqlRow {
    const row: SqlRow = {}
    for (let index = 0; index < this.columns.length; index++) row[this.columns[index] as string] = this.column(index)
    return row
  }

  private column(index: number): SqlValue {
    const { functions, pointer } = this
    const type = functions.sqlite3_column_type(pointer, index)
    if (type === NULL) return null
    if (type !== TEXT) return functions.sqlite3_column_double(pointer, index)
    const start = functions.sqlite3_column_text(pointer, index)
    return decoder.decode(
      this.sqlite.wasm.heap8u().subarray(start, start + functions.sqlite3_column_bytes(pointer, index)),
    )
  }

  reset(): void {
    this.functions.sqlite3_reset(this.pointer)
  }

  finalize(): void {
    this.statement.finalize()
  }
}
