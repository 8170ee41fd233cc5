import { createTable } from './createTable'
import { migrations } from './migrations'
import { MetaDataSchemaDefinitions, SchemaDefinitions } from './schema'
import type { Sql } from './sql'

export const METADATA = 'metaData'
export const SCHEMA_VERSION = 4
/** The first version that devices hold data of. */
const FIRST_VERSION = 3

/** Gives a new database its tables and brings an older one up to date, in one step that happens whole or not at all. */
export function openSchema(sql: Sql, name: string): void {
  const stored = Number(sql.rows('PRAGMA user_version')[0]?.user_version)
  if (stored >= SCHEMA_VERSION) return
  const kind = name === METADATA ? 'metaData' : 'patients'
  sql.transaction(() => {
    if (stored < FIRST_VERSION) {
      for (const table of Object.values(kind === 'metaData' ? MetaDataSchemaDefinitions : SchemaDefinitions)) createTable(sql, table)
    }
    for (const migration of migrations.filter(({ from }) => from >= stored)) migration[kind](sql)
    sql.run(`PRAGMA user_version = ${SCHEMA_VERSION}`)
  })
}
