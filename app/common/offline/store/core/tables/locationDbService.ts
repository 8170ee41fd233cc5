import type { LoginLocation } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

/** Locations that have left the list stay: records on the device may still name them. */
export function insertLocations(sql: Sql, locations: readonly LoginLocation[]): void {
  for (const value of locations) upsert(sql, tables.LoginLocations, { uuid: value.uuid, value })
}

export const getLocationByUuid = (sql: Sql, uuid: string): LoginLocation | undefined =>
  select<{ readonly value: LoginLocation }>(sql, tables.LoginLocations, ['value'], 'WHERE uuid = ?', [uuid])[0]?.value
