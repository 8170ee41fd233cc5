import type { EncounterTransaction } from '../../../../records/encounter'
import type { EncounterNeeds, StoredEncounter, VisitsQuery } from '../../localStore'
import { tables } from '../schema/tables'
import { select, upsert } from '../sql/rows'
import type { Sql, SqlValue } from '../sql/sql'
import { deleteByEncounterUuid, insertObservationsData } from './observationDbService'

/**
 * An encounter without its observations, or whole if it is nested deeper than SQLite reads: a failure here would keep the
 * database from being opened. The index `encounterRest` holds what exactly this expression gives.
 */
export const ENCOUNTER_REST = `iif(json_valid(encounterJson), json_remove(encounterJson, '$.observations'), encounterJson)`

/** Writes the encounter's own row. Its observations are found by theirs. */
export function insertEncounter(sql: Sql, encounter: EncounterTransaction): void {
  const { encounterUuid: uuid, patientUuid, encounterDateTime, encounterType, providers, visitUuid } = encounter
  upsert(sql, tables.Encounter, {
    uuid,
    patientUuid,
    encounterDateTime,
    encounterType: encounterType?.toUpperCase(),
    providerUuid: providers?.[0]?.uuid ?? '',
    visitUuid,
    encounterJson: encounter,
  })
}

/** Stores an encounter and, each in a row of its own, the observations that it holds now. */
export function insertEncounterData(sql: Sql, encounter: EncounterTransaction): void {
  const { encounterUuid, patientUuid, visitUuid, observations } = encounter
  sql.transaction(() => {
    insertEncounter(sql, encounter)
    if (!observations) return
    deleteByEncounterUuid(sql, encounterUuid)
    insertObservationsData(sql, { patientUuid, visitUuid, encounterUuid }, observations)
  })
}

function encounters(sql: Sql, rest: string, values: readonly SqlValue[]): StoredEncounter[] {
  const rows = select<{ readonly encounterJson: EncounterTransaction }>(
    sql,
    tables.Encounter,
    ['encounterJson'],
    rest,
    values,
  )
  return rows.map(({ encounterJson }) => ({ encounter: encounterJson }))
}

export function getEncountersByPatientUuid(sql: Sql, patientUuid: string, needs?: EncounterNeeds): StoredEncounter[] {
  const ofPatient = 'WHERE patientUuid = ? ORDER BY encounterDateTime'
  if (!needs?.withoutObservations) return encounters(sql, ofPatient, [patientUuid])
  return sql
    .rows(`SELECT ${ENCOUNTER_REST} AS rest FROM encounter ${ofPatient}`, [patientUuid])
    .map(({ rest }) => ({ encounter: JSON.parse(String(rest)) }))
}

export const getEncounterByEncounterUuid = (sql: Sql, uuid: string): StoredEncounter | undefined =>
  encounters(sql, 'WHERE uuid = ?', [uuid])[0]

export const getEncountersByVisits = (sql: Sql, { patientUuid, visitUuids }: VisitsQuery) =>
  encounters(
    sql,
    'WHERE patientUuid = ? AND visitUuid IN (SELECT value FROM json_each(?)) ORDER BY encounterDateTime DESC',
    [patientUuid, JSON.stringify(visitUuids)],
  )

interface ActiveEncounterQuery {
  readonly patientUuid: string
  readonly providerUuid?: string | null
  readonly encounterType?: string | null
}

/**
 * The patient's newest encounter with this provider and of this type that lies within a session's duration of now. One
 * further ahead was saved under a wrong clock.
 */
export function findActiveEncounter(
  sql: Sql,
  query: ActiveEncounterQuery,
  sessionMinutes: number,
  now: Date,
): StoredEncounter | undefined {
  const { patientUuid, providerUuid = null, encounterType } = query
  const session = [-1, 1].map(direction => now.getTime() + direction * sessionMinutes * 60_000)
  const newest =
    'WHERE patientUuid = ? AND providerUuid = ? AND encounterType = ? AND encounterDateTime BETWEEN ? AND ? ORDER BY encounterDateTime DESC LIMIT 1'
  return encounters(sql, newest, [patientUuid, providerUuid, encounterType?.toUpperCase() ?? null, ...session])[0]
}
