import { diagnosticLog } from '../../../../util/diagnosticLog'
import { METADATA } from '../../localStore'
import type { Sql } from '../sql/sql'
import { createTable } from './createTable'
import { MetaDataSchemaDefinitions, SchemaDefinitions } from './definitions'
import { type Migration, metaDataMigrations, patientMigrations } from './migrations'

/** The version of the definitions. Devices hold no data of an earlier one. */
const FIRST_VERSION = 3
const SCHEMA_VERSION = 9
/** The oldest version with all tables and columns that the store uses. Later ones only find things sooner. */
const USABLE_VERSION = 4

/**
 * Gives a new database its tables and brings an older one up to date, in one step that happens whole or not at all. If
 * that fails, as on a full disk, the older one serves as it is until the next start: somebody's unsent records are in it.
 */
export function initializeOfflineSchema(sql: Sql, name: string): void {
  const stored = Number(sql.rows('PRAGMA user_version')[0]?.user_version)
  if (stored >= SCHEMA_VERSION) return
  const [definitions, migrations] =
    name === METADATA ? [MetaDataSchemaDefinitions, metaDataMigrations] : [SchemaDefinitions, patientMigrations]
  const update = () => {
    if (stored < FIRST_VERSION) for (const table of Object.values(definitions)) createTable(sql, table)
    migrate(
      sql,
      migrations.filter(({ from }) => from >= stored),
    )
    sql.run(`PRAGMA user_version = ${SCHEMA_VERSION}`)
  }
  try {
    sql.transaction(update)
  } catch (failure) {
    if (stored < USABLE_VERSION) throw failure
    diagnosticLog(`The database ${name} stays at version ${stored}`, failure)
  }
}

export function migrate(sql: Sql, migrations: readonly Migration[]): void {
  for (const { SchemaDefinitions = {}, Queries } of migrations) {
    for (const table of Object.values(SchemaDefinitions)) createTable(sql, table)
    for (const query of Queries) sql.run(query)
  }
  for (const step of migrations.flatMap(({ CopyOver = [] }) => CopyOver)) step(sql)
}
