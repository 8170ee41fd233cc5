import type { ObservationRecord } from '../../../../records/encounter'
import type { ObservationQuery, StoredObservation } from '../../localStore'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql, SqlValue } from '../sql/sql'

interface Owner {
  readonly patientUuid: string
  readonly visitUuid: string | null | undefined
  /** When it is not known, each observation must name its encounter. */
  readonly encounterUuid?: string
}

/** Writes a row for each observation of an encounter, its members inside. Voided ones lose theirs. */
export function insertObservationsData(sql: Sql, owner: Owner, observations: readonly ObservationRecord[]): void {
  sql.transaction(() => {
    for (const observationJson of observations) {
      const { uuid, concept, voided, encounterUuid } = observationJson
      // The notes of a consultation name their concept by its identifier alone.
      const conceptName = concept?.name ?? ''
      if (voided) sql.run('DELETE FROM observation WHERE uuid = ?', [uuid ?? null])
      else upsert(sql, tables.Observation, { encounterUuid, ...owner, uuid, conceptName, observationJson })
    }
  })
}

function observations(sql: Sql, rest: string, values: readonly SqlValue[]): StoredObservation[] {
  const rows = select<{ readonly observationJson: ObservationRecord }>(
    sql,
    tables.Observation,
    ['observationJson'],
    rest,
    values,
  )
  return rows.map(({ observationJson }) => ({ observation: observationJson }))
}

/** The patient's observations of these concepts, in these visits or outside any visit. */
export const getObservationsFor = (sql: Sql, { patientUuid, conceptNames, visitUuids }: ObservationQuery) =>
  observations(
    sql,
    `WHERE patientUuid = ? AND conceptName IN (SELECT value FROM json_each(?))
      AND (visitUuid IS NULL OR visitUuid IN (SELECT value FROM json_each(?)))`,
    [patientUuid, JSON.stringify(conceptNames), JSON.stringify(visitUuids)],
  )

export const getObservationsForVisit = (sql: Sql, visitUuid: string) =>
  observations(sql, 'WHERE visitUuid = ?', [visitUuid])

export const deleteByEncounterUuid = (sql: Sql, encounterUuid: string): void =>
  sql.run('DELETE FROM observation WHERE encounterUuid = ?', [encounterUuid])
