import { type Database, METADATA } from '../localStore'
import { initializeOfflineSchema } from './schema/initializeOfflineSchema'
import type { Sql } from './sql/sql'
import { StoreFailure } from './storeFailure'

/** The databases of a device by name, each opened when it is first asked for. */
export class Databases {
  private readonly opened = new Map<Database, Sql>()

  constructor(private readonly openFile: (name: Database) => Sql) {}

  named(name: Database): Sql {
    return this.opened.get(name) ?? this.open(name)
  }

  get metaData(): Sql {
    return this.named(METADATA)
  }

  ofPatients(name: Database | undefined): Sql {
    if (!name) throw new StoreFailure('failed', 'No patient database is open')
    return this.named(name)
  }

  private open(name: Database): Sql {
    const sql = this.openFile(name)
    try {
      initializeOfflineSchema(sql, name)
    } catch (failure) {
      sql.close()
      throw failure
    }
    this.opened.set(name, sql)
    return sql
  }

  /** Lets go of all files. What is asked for next is opened again. */
  close(): void {
    for (const sql of this.opened.values()) sql.close()
    this.opened.clear()
  }
}
