import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import initSqlite, { type SAHPoolUtil, type Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { pause } from '../../../util/calls/pause'
import type { Sql } from '../core/sql/sql'
import { WasmSql } from '../core/sql/wasmSql'
import { asStoreFailure, noRoomLeft } from '../core/storeFailure'
import { METADATA } from '../localStore'
import { removeUnfinishedFiles, spareTrialFile } from './whenFull'

/** The database itself and its journal. */
const FILES_OF_A_DATABASE = 2
/**
 * How long the files of a window that has just closed can stay taken, and how often they are tried meanwhile, in
 * milliseconds.
 */
const PATIENCE = 5000
const AGAIN_AFTER = 10

const POOL = {
  name: 'zanvik',
  directory: 'zanvik',
  initialCapacity: 2 * FILES_OF_A_DATABASE,
  // Unless told otherwise, a failed start deletes every file, and is never tried again.
  preserveOnInitFailure: true,
  forceReinitIfPreviouslyFailed: true,
}

/**
 * How SQLite tells that a file took fewer bytes than it was given. Some browsers answer so, instead of failing, when
 * they are full.
 */
const SHORT_WRITE = 'Unknown write() failure.'

/**
 * A write ends when it is on the disk. The journal, by which one that was cut off is taken back, stays from one write
 * to the next.
 */
export const DURABLE = 'PRAGMA locking_mode = exclusive; PRAGMA journal_mode = truncate; PRAGMA synchronous = full'

/** The pool takes paths of some 500 bytes, which the name of a place in a script other than Latin can outgrow. */
const LONGEST_NAME = 400

function fileOf(name: string): string {
  const encoded = encodeURIComponent(name)
  return `/${encoded.length > LONGEST_NAME ? bytesToHex(sha256(utf8ToBytes(name))) : encoded}.db`
}

/** The databases as files in the browser's private file system. */
export class BrowserFiles {
  private prepared: Promise<Sqlite3Static | undefined> | undefined
  private sqlite: Sqlite3Static | undefined
  private pool: SAHPoolUtil | undefined
  /** SQLite itself only says that something went wrong with a file. What it was goes to its log. */
  private fileFailure: Error | undefined

  /** Starts SQLite, which needs none of the files. After a failure `take` tries again, and tells. */
  prepare(): void {
    this.prepared = this.startSqlite().catch(() => undefined)
  }

  async take(): Promise<void> {
    this.sqlite ??= (await this.prepared) ?? (await this.startSqlite())
    try {
      await this.takePool(this.sqlite)
    } catch (failure) {
      if (asStoreFailure(failure).code !== 'full') throw failure
      await removeUnfinishedFiles(POOL.directory)
      await this.takePool(this.sqlite)
    }
  }

  private async takePool(sqlite: Sqlite3Static): Promise<void> {
    const end = performance.now() + PATIENCE
    for (;;) {
      try {
        this.pool = await (this.pool?.unpauseVfs() ?? sqlite.installOpfsSAHPoolVfs(POOL))
        return
      } catch (failure) {
        const isStillTaken = failure instanceof Error && failure.name === 'NoModificationAllowedError'
        if (!isStillTaken || performance.now() > end) throw failure
        await pause(AGAIN_AFTER)
      }
    }
  }

  leave(): void {
    this.pool?.pauseVfs()
  }

  private startSqlite(): Promise<Sqlite3Static> {
    const error = (...details: unknown[]) => {
      this.fileFailure ??= details.find(detail => detail instanceof Error)
    }
    // Its other ways of keeping files would only take time to start.
    const disable = { vfs: { kvvfs: true, opfs: true, 'opfs-wl': true, 'opfs-vfs': true } }
    Object.assign(self, { sqlite3ApiConfig: { error, disable } })
    spareTrialFile()
    return initSqlite()
  }

  private get taken(): { readonly sqlite: Sqlite3Static; readonly pool: SAHPoolUtil } {
    const { sqlite, pool } = this
    if (!sqlite || !pool || pool.isPaused()) throw new Error('The files are with another window')
    return { sqlite, pool }
  }

  /** Files can't be made while a database opens: they must be there before. A database that exists needs no room. */
  async makeRoomFor(name: string): Promise<void> {
    const { pool } = this.taken
    const databases = new Set([
      fileOf(METADATA),
      fileOf(name),
      ...pool.getFileNames().filter(file => file.endsWith('.db')),
    ])
    await pool.reserveMinimumCapacity(databases.size * FILES_OF_A_DATABASE)
  }

  open(name: string): Sql {
    const { sqlite, pool } = this.taken
    const database = new pool.OpfsSAHPoolDb(fileOf(name))
    try {
      database.exec(DURABLE)
    } catch (failure) {
      database.close()
      throw failure
    }
    return new WasmSql(sqlite, database)
  }

  /** When the work fails because a file did, fails with what went wrong there. */
  async explainingFailures<T>(work: () => Promise<T>): Promise<T> {
    this.fileFailure = undefined
    try {
      return await work()
    } catch (failure) {
      throw explain(failure, this.fileFailure)
    }
  }
}

function explain(failure: unknown, ofFile: Error | undefined): unknown {
  if (!ofFile) return failure
  return ofFile.message === SHORT_WRITE ? noRoomLeft() : asStoreFailure(ofFile)
}
