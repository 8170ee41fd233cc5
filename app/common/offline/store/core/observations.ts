/*
 * Writes, reads and deletes the rows of the observation table. A row keeps the whole observation
 * as JSON beside the few columns that the queries filter by, and the readers share one helper that
 * fetches the JSON alone.
 */
import type { ObservationRecord } from '../../../records/encounter'
import type { StoredObservation } from '../localStore'
import type { Sql, SqlValue } from './sql'
import { select, upsert } from './table'
import { tables } from './tables'

/** Writes a row for each observation of an encounter, its members inside. Voided ones lose theirs. */
export function insertObservationsData(
  sql: Sql,
  patientUuid: string,
  visitUuid: string | null | undefined,
  observations: readonly ObservationRecord[],
  encounterUuid?: string,
): void {
  sql.transaction(() => {
    for (const observation of observations) {
      const { uuid, concept, voided } = observation
      // A voided observation without a uuid binds null, and `uuid = NULL` is true of no row, so
      // nothing is deleted.
      if (voided) sql.run('DELETE FROM observation WHERE uuid = ?', [uuid ?? null])
      else {
        // The observation's own encounterUuid goes before the one handed in for the whole list.
        upsert(sql, tables.Observation, {
          uuid,
          patientUuid,
          encounterUuid: observation.encounterUuid ?? encounterUuid,
          visitUuid,
          // The notes of a consultation name their concept by its identifier alone.
          conceptName: concept.name ?? '',
          observationJson: observation,
        })
      }
    }
  })
}

function observations(sql: Sql, rest: string, values: readonly SqlValue[]): StoredObservation[] {
  // `rest` becomes part of the statement, so data belongs in `values`, behind a question mark.
  const rows = select<{ readonly observationJson: ObservationRecord }>(sql, tables.Observation, ['observationJson'], rest, values)
  return rows.map(({ observationJson }) => ({ observation: observationJson }))
}

/**
 * Both lists travel as JSON text, one placeholder each, whatever their length. Empty conceptNames
 * find nothing, while empty visitUuids still leave the observations outside any visit.
 */
export interface ObservationQuery {
  readonly patientUuid: string
  readonly conceptNames: readonly string[]
  readonly visitUuids: readonly string[]
}

/** The patient's observations of these concepts, in these visits or outside any visit. */
export const getObservationsFor = (sql: Sql, { patientUuid, conceptNames, visitUuids }: ObservationQuery) =>
  observations(
    sql,
    `WHERE patientUuid = ? AND conceptName IN (SELECT value FROM json_each(?))
      AND (visitUuid IS NULL OR visitUuid IN (SELECT value FROM json_each(?)))`,
    [patientUuid, JSON.stringify(conceptNames), JSON.stringify(visitUuids)],
  )

export const getObservationsForVisit = (sql: Sql, visitUuid: string) => observations(sql, 'WHERE visitUuid = ?', [visitUuid])

export const deleteByEncounterUuid = (sql: Sql, encounterUuid: string): void => sql.run('DELETE FROM observation WHERE encounterUuid = ?', [encounterUuid])
