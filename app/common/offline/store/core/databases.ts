import type { Database } from '../localStore'
import { METADATA, openSchema } from './openSchema'
import type { Sql } from './sql'
import { StoreFailure } from './storeFailure'

/** The open databases of a device, by name, and which patient database is the current one. */
export class Databases {
  private readonly opened = new Map<Database, Sql>()
  private current: Database | undefined

  constructor(private readonly openFile: (name: Database) => Sql) {}

  named(name: Database): Sql {
    const known = this.opened.get(name)
    if (known) return known
    const sql = this.openFile(name)
    try {
      openSchema(sql, name)
    } catch (failure) {
      sql.close()
      throw failure
    }
    this.opened.set(name, sql)
    return sql
  }

  get metaData(): Sql {
    return this.named(METADATA)
  }

  /** The patient database given, or the current one. */
  patients(database: Database | null | undefined): Sql {
    const name = database ?? this.current
    if (!name) throw new StoreFailure('failed', 'No patient database is open')
    return this.named(name)
  }

  use(name: Database): void {
    if (name !== METADATA) this.current = name
  }

  /** Carries out all of the work or none of it, with `database` as the current one meanwhile. */
  together(database: Database | null | undefined, work: () => void): void {
    const before = this.current
    this.current = database ?? before
    try {
      const inMetaData = () => this.metaData.transaction(work)
      if (this.current) this.patients(null).transaction(inMetaData)
      else inMetaData()
    } finally {
      this.current = before
    }
  }

  /** Lets go of all files. What is asked for next is opened again. */
  close(): void {
    for (const sql of this.opened.values()) sql.close()
    this.opened.clear()
  }
}
