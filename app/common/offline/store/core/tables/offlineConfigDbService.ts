import type { ConfigRow } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export const getConfig = (sql: Sql, module: string): ConfigRow | undefined =>
  select<ConfigRow>(sql, tables.Configs, ['key', 'value', 'etag'], 'WHERE key = ?', [module])[0]

export function insertConfig(sql: Sql, row: ConfigRow): ConfigRow {
  upsert(sql, tables.Configs, row)
  return row
}
