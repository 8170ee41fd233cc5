import type { ErrorLogRow } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

const COLUMNS = [
  'uuid',
  'failedRequestUrl',
  'logDateTime',
  'responseStatus',
  'stackTrace',
  'requestPayload',
  'provider',
] as const

/** While an error waits to be sent, the same failure with the same payload is refused. */
export const insertLog = (sql: Sql, log: Readonly<Record<keyof ErrorLogRow, unknown>>): void =>
  upsert(sql, tables.ErrorLog, log)

export const getLog = (sql: Sql) => select<ErrorLogRow>(sql, tables.ErrorLog, COLUMNS)

export const getErrorLogByUuid = (sql: Sql, uuid: string): Partial<ErrorLogRow> =>
  select<ErrorLogRow>(sql, tables.ErrorLog, COLUMNS, 'WHERE uuid = ?', [uuid])[0] ?? {}

export const deleteByUuid = (sql: Sql, uuid: string): void => sql.run('DELETE FROM error_log WHERE uuid = ?', [uuid])
