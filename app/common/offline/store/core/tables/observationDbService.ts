import type { ObservationRecord } from '../../../../records/encounter'
import type { ObservationQuery } from '../../localStore'
import { tables } from '../schema/tables'
import { upsert } from '../sql/rows'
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

/**
 * A list of `StoredObservation` as JSON. A long record is read several times sooner than it is copied between threads.
 */
export function observations(sql: Sql, rest: string, values: readonly SqlValue[]): string {
  const rows = sql.rows(`SELECT observationJson FROM observation ${rest}`, values)
  return `[${rows.map(({ observationJson }) => `{"observation":${observationJson}}`).join()}]`
}

/**
 * The visit that an observation counts to. Until its own has arrived that is the patient's latest, unless its encounter
 * is older than that; null for a patient without any.
 */
const COUNTED_VISIT = `CASE WHEN visitUuid IS NULL OR visitUuid IN (SELECT uuid FROM visit) THEN visitUuid ELSE (
    SELECT CASE WHEN encounter.encounterDateTime >= latest.startDatetime THEN latest.uuid ELSE observation.visitUuid END
    FROM encounter, visit latest WHERE encounter.uuid = observation.encounterUuid
      AND latest.patientUuid = observation.patientUuid ORDER BY latest.startDatetime DESC LIMIT 1
  ) END`

/** The patient's observations of these concepts, in these visits or outside any visit. */
export const getObservationsFor = (sql: Sql, { patientUuid, conceptNames, visitUuids }: ObservationQuery) =>
  observations(
    sql,
    `WHERE patientUuid = ?1 AND conceptName IN (SELECT value FROM json_each(?2))
      AND (visitUuid IN (SELECT value FROM json_each(?3)) OR ${COUNTED_VISIT} IS NULL
        OR ${COUNTED_VISIT} IN (SELECT value FROM json_each(?3)))`,
    [patientUuid, JSON.stringify(conceptNames), JSON.stringify(visitUuids)],
  )

export const getObservationsForVisit = (sql: Sql, visitUuid: string) =>
  observations(
    sql,
    `WHERE visitUuid = ?1 OR (patientUuid = (SELECT patientUuid FROM visit WHERE uuid = ?1) AND ${COUNTED_VISIT} = ?1)`,
    [visitUuid],
  )

export const deleteByEncounterUuid = (sql: Sql, encounterUuid: string): void =>
  sql.run('DELETE FROM observation WHERE encounterUuid = ?', [encounterUuid])
