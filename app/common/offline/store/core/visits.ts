import type { VisitRecord } from '../../../records/encounter'
import type { Sql } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'

export function insertVisitData(sql: Sql, visit: VisitRecord): VisitRecord {
  upsert(sql, tables.Visit, { uuid: visit.uuid, patientUuid: visit.patient?.uuid, startDatetime: visit.startDatetime, visitJson: visit })
  return visit
}

export const getVisitByUuid = (sql: Sql, uuid: string) =>
  select<{ readonly visitJson: VisitRecord }>(sql, tables.Visit, ['visitJson'], 'WHERE uuid = ?', [uuid])[0]

const NEWEST_FIRST = 'WHERE patientUuid = ? ORDER BY startDatetime DESC'

export const getVisitsByPatientUuid = (sql: Sql, patientUuid: string, count?: number | null) =>
  select<{ readonly uuid: string; readonly startDatetime: string }>(sql, tables.Visit, ['uuid', 'startDatetime'], `${NEWEST_FIRST} LIMIT ?`, [
    patientUuid,
    count ?? -1,
  ])

export const getVisitDetailsByPatientUuid = (sql: Sql, patientUuid: string): VisitRecord[] =>
  select<{ readonly visitJson: VisitRecord }>(sql, tables.Visit, ['visitJson'], NEWEST_FIRST, [patientUuid]).map(({ visitJson }) => visitJson)
