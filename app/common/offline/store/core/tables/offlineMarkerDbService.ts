import type { Marker } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

/** Writes the whole marker: what is to stay must be given again. */
export function insertMarker(sql: Sql, marker: Marker): Marker {
  upsert(sql, tables.EventLogMarker, marker)
  return marker
}

export const getMarker = (sql: Sql, name: string): Marker | undefined =>
  select<Marker>(
    sql,
    tables.EventLogMarker,
    ['markerName', 'lastReadEventUuid', 'filters', 'lastReadTime'],
    'WHERE markerName = ?',
    [name],
  )[0]
