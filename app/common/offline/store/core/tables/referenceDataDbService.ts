import type { ReferenceRow } from '../../../../records/metadata'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { insertLocations } from './locationDbService'
import { insertAttributeTypes } from './patientAttributeDbService'

export const getReferenceData = <T>(sql: Sql, key: string): ReferenceRow<T> | undefined =>
  select<ReferenceRow<T>>(sql, tables.ReferenceData, ['key', 'data', 'etag'], 'WHERE key = ?', [key])[0]

const resultsOf = <T>({ data }: ReferenceRow): readonly T[] =>
  (data as { readonly results?: readonly T[] } | null)?.results ?? []

/**
 * Stores a server answer, and fills the tables that are made from some of them. An answer that cannot fill its table is
 * not stored.
 */
export function insertReferenceData(metaData: Sql, patients: () => Sql, row: ReferenceRow): void {
  metaData.transaction(() => {
    upsert(metaData, tables.ReferenceData, row)
    if (row.key === 'LoginLocations') insertLocations(metaData, resultsOf(row))
    if (row.key === 'PersonAttributeType') insertAttributeTypes(patients(), resultsOf(row))
  })
}
