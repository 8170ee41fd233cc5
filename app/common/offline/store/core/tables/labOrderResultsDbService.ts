import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'

export function insertLabOrderResults(sql: Sql, patientUuid: string, labOrderResults: unknown) {
  upsert(sql, tables.LabOrderResult, { patientUuid, labOrderResultsJson: labOrderResults })
  return { patientUuid, labOrderResults }
}

export function getLabOrderResultsForPatient(sql: Sql, patientUuid: string): { readonly results: unknown } | undefined {
  const [row] = select<{ readonly labOrderResultsJson: unknown }>(
    sql,
    tables.LabOrderResult,
    ['labOrderResultsJson'],
    'WHERE patientUuid = ?',
    [patientUuid],
  )
  return row && { results: row.labOrderResultsJson }
}
