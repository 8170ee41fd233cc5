import initSqlite, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Sql } from '../core/sql'
import { WasmSql } from '../core/wasmSql'

/** The database itself and its journal. */
const FILES_OF_A_DATABASE = 2
/** How long the files of a window that has just closed can stay taken, in milliseconds. */
const PATIENCE = 5000

/** The databases as files in the browser's private file system. */
export class BrowserFiles {
  private sqlite: Sqlite3Static | undefined
  private pool: SAHPoolUtil | undefined
  private lastFailure: Error | undefined

  async take(): Promise<void> {
    this.sqlite ??= await this.start()
    const end = Date.now() + PATIENCE
    for (;;) {
      try {
        this.pool = await (this.pool?.unpauseVfs() ?? this.install(this.sqlite))
        break
      } catch (failure) {
        if ((failure as Error).name !== 'NoModificationAllowedError' || Date.now() > end) throw failure
        await new Promise(done => setTimeout(done, 20))
      }
    }
  }

  /** Files can't be made while a database opens: there must be some in store. */
  async makeRoom(): Promise<void> {
    const { pool } = this
    if (pool && Number(pool.getCapacity()) < Number(pool.getFileCount()) + FILES_OF_A_DATABASE) await pool.addCapacity(3 * FILES_OF_A_DATABASE)
  }

  private start(): Promise<Sqlite3Static> {
    const silent = () => undefined
    const error = (...details: unknown[]) => {
      this.lastFailure = details.find(detail => detail instanceof Error) ?? this.lastFailure
    }
    Object.assign(self, { sqlite3ApiConfig: { error, warn: silent, log: silent, debug: silent } })
    return initSqlite()
  }

  private install(sqlite: Sqlite3Static): Promise<SAHPoolUtil> {
    // Unless told otherwise, a failed start deletes every file.
    const carefully = { preserveOnInitFailure: true, forceReinitIfPreviouslyFailed: true }
    return sqlite.installOpfsSAHPoolVfs({ name: 'zanvik', directory: '/zanvik', ...carefully, ...{ verbosity: 1 } })
  }

  open(name: string): Sql {
    if (!this.sqlite || !this.pool) throw new Error('The files are with another window')
    const database = new this.pool.OpfsSAHPoolDb(`/${encodeURIComponent(name)}.db`)
    database.exec('PRAGMA locking_mode = exclusive; PRAGMA journal_mode = truncate')
    return new WasmSql(this.sqlite, database, () => this.lastFailure)
  }

  leave(): void {
    this.pool?.pauseVfs()
  }
}
