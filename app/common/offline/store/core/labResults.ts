/*
 * Stores the lab order results of a patient as one value, and reads them back under `results`. The
 * value goes to `upsert` as it is, not turned into text here.
 */
import type { Sql } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'

export function insertLabOrderResults(sql: Sql, patientUuid: string, labOrderResults: unknown) {
  upsert(sql, tables.LabOrderResult, { patientUuid, labOrderResultsJson: labOrderResults })
  return { patientUuid, labOrderResults }
}

export function getLabOrderResults(sql: Sql, patientUuid: string): { readonly results: unknown } | undefined {
  const [row] = select<{ readonly labOrderResultsJson: unknown }>(sql, tables.LabOrderResult, ['labOrderResultsJson'], 'WHERE patientUuid = ?', [patientUuid])
  // Undefined when nothing is stored for the patient.
  return row && { results: row.labOrderResultsJson }
}
