import type { VisitRecord } from '../../../../records/encounter'
import type { StoredVisit, VisitStart } from '../../localStore'
import { tables } from '../schema/tables'
import { NO_LIMIT, select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export function insertVisitData(sql: Sql, visit: VisitRecord): VisitRecord {
  upsert(sql, tables.Visit, {
    uuid: visit.uuid,
    patientUuid: visit.patient?.uuid,
    startDatetime: visit.startDatetime,
    visitJson: visit,
  })
  return visit
}

export const getVisitByUuid = (sql: Sql, uuid: string): StoredVisit | undefined =>
  select<StoredVisit>(sql, tables.Visit, ['visitJson'], 'WHERE uuid = ?', [uuid])[0]

const NEWEST_FIRST = 'WHERE patientUuid = ? ORDER BY startDatetime DESC'

export const getVisitsByPatientUuid = (sql: Sql, patientUuid: string, count: number | null | undefined) =>
  select<VisitStart>(sql, tables.Visit, ['uuid', 'startDatetime'], `${NEWEST_FIRST} LIMIT ?`, [
    patientUuid,
    count ?? NO_LIMIT,
  ])

export const getVisitDetailsByPatientUuid = (sql: Sql, patientUuid: string): VisitRecord[] =>
  select<StoredVisit>(sql, tables.Visit, ['visitJson'], NEWEST_FIRST, [patientUuid]).map(({ visitJson }) => visitJson)
