/*
 * Reads and writes configurations, reference data, login locations and forms, each found by its
 * key or uuid. A lookup that finds nothing gives undefined, except that for a location, which
 * throws.
 */
import type { ConfigRow, FormRecord, LoginLocation, ReferenceRow } from '../../../records/metadata'
import type { Sql } from './sql'
import { StoreFailure } from './storeFailure'
import { select, upsert } from './table'
import { tables } from './tables'

export const getConfig = (sql: Sql, module: string): ConfigRow | undefined =>
  select<ConfigRow>(sql, tables.Configs, ['key', 'value', 'etag'], 'WHERE key = ?', [module])[0]

/**
 * Returns the row as it was given, without reading it again, in the shape that `getConfig` gives.
 */
export function insertConfig(sql: Sql, module: string, value: ConfigRow['value'], etag: string | null): ConfigRow {
  upsert(sql, tables.Configs, { key: module, value, etag })
  return { key: module, value, etag }
}

export const getReferenceData = (sql: Sql, key: string): ReferenceRow | undefined =>
  select<ReferenceRow>(sql, tables.ReferenceData, ['key', 'data', 'etag'], 'WHERE key = ?', [key])[0]

export const insertReferenceData = (sql: Sql, key: string, data: unknown, etag: string | null): void => upsert(sql, tables.ReferenceData, { key, data, etag })

/**
 * Either all the locations are stored or, if one fails, none. Stored locations that aren't in the
 * list stay.
 */
export function insertLocations(sql: Sql, locations: readonly LoginLocation[]): void {
  sql.transaction(() => {
    for (const value of locations) upsert(sql, tables.LoginLocations, { uuid: value.uuid, value })
  })
}

/**
 * Callers needn't check for undefined, but must expect a `StoreFailure` for a uuid that isn't
 * stored.
 */
export function getLocationByUuid(sql: Sql, uuid: string): LoginLocation {
  const [row] = select<{ readonly value: LoginLocation }>(sql, tables.LoginLocations, ['value'], 'WHERE uuid = ?', [uuid])
  if (!row) throw new StoreFailure('failed', `No login location ${uuid} is stored on this device`)
  return row.value
}

export const insertForm = (sql: Sql, { name, uuid, version, resources }: FormRecord): void => upsert(sql, tables.Form, { name, uuid, version, resources })

/**
 * Leaves out `resources`, so `getAllForms` lists forms without their content. `getFormByUuid` adds
 * that column for a single form.
 */
const formColumns = ['name', 'uuid', 'version']

export const getAllForms = (sql: Sql) => select<Omit<FormRecord, 'resources'>>(sql, tables.Form, formColumns)

export const getFormByUuid = (sql: Sql, uuid: string): FormRecord | undefined =>
  select<FormRecord>(sql, tables.Form, [...formColumns, 'resources'], 'WHERE uuid = ?', [uuid])[0]
