/*
 * Keeps the event log's markers, the log of errors and the postponed objects, each in a table of
 * its own. Lookups of a single row give undefined when there is none, and deleting a row that
 * isn't there does nothing.
 */
import type { ErrorLogRow, Marker } from '../../../records/metadata'
import type { PostponedObject } from '../localStore'
import type { Sql } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'

/**
 * Listed by hand, unlike `logColumns`: a new column of the marker table must be added here too, or
 * `getMarker` won't return it.
 */
const markerColumns = ['markerName', 'lastReadEventUuid', 'filters', 'lastReadTime']

/** Writes the whole marker: what is to stay must be given again. */
export function insertMarker(sql: Sql, marker: Marker): Marker {
  upsert(sql, tables.EventLogMarker, marker)
  return marker
}

export const getMarker = (sql: Sql, name: string): Marker | undefined =>
  select<Marker>(sql, tables.EventLogMarker, markerColumns, 'WHERE markerName = ?', [name])[0]

/**
 * Taken from the table's definition, so a column added there is read here as well.
 */
const logColumns = Object.keys(tables.ErrorLog.columns)

/** While an error waits to be sent, the same failure with the same payload is refused. */
export const insertLog = (sql: Sql, log: ErrorLogRow): void => upsert(sql, tables.ErrorLog, log)

export const getAllLogs = (sql: Sql): ErrorLogRow[] => select(sql, tables.ErrorLog, logColumns)

export const getErrorLogByUuid = (sql: Sql, uuid: string): ErrorLogRow | undefined =>
  select<ErrorLogRow>(sql, tables.ErrorLog, logColumns, 'WHERE uuid = ?', [uuid])[0]

/**
 * Names the table in plain SQL, so it must agree with the name in `tables.ErrorLog`.
 */
export const deleteErrorLog = (sql: Sql, uuid: string): void => sql.run('DELETE FROM error_log WHERE uuid = ?', [uuid])

export const postponeObject = (sql: Sql, object: PostponedObject): void => upsert(sql, tables.PostponedObject, object)

export const getPostponedObjects = (sql: Sql): PostponedObject[] => select(sql, tables.PostponedObject, ['url', 'category', 'uuid'])

export const forgetPostponedObject = (sql: Sql, url: string): void => sql.run('DELETE FROM postponed_object WHERE url = ?', [url])
