import { writePatient } from '../patients'
import { foldAgain } from '../search/patientIndex'
import type { Sql } from '../sql/sql'
import { ENCOUNTER_REST } from '../tables/encounterDbService'
import { getPatientByUuid } from '../tables/patientDbService'
import type { TableDefinition } from './definitions'

/** The step from a released version to the next. It only adds, and once released it is never edited. */
export interface Migration {
  readonly from: number
  /** Tables that are new with it. They are made before its queries run. */
  readonly SchemaDefinitions?: Readonly<Record<string, TableDefinition>>
  readonly Queries: readonly string[]
  /** Fills what is new. Runs when the tables are those of the newest version, so it may use the store's own writes. */
  readonly CopyOver?: readonly ((sql: Sql) => void)[]
}

/** Also lets go of the rows of changed and voided values, which version 3 left behind. */
function storeAllPatientsAgain(sql: Sql): void {
  for (const { uuid } of sql.rows('SELECT uuid FROM patient')) {
    const profile = getPatientByUuid(sql, String(uuid))
    if (profile) writePatient(sql, profile)
  }
}

export const metaDataMigrations: readonly Migration[] = [
  { from: 3, Queries: ['CREATE INDEX conceptName ON concept (name)'] },
]

export const patientMigrations: readonly Migration[] = [
  {
    from: 3,
    Queries: [
      'ALTER TABLE patient ADD COLUMN requestJson TEXT',
      'ALTER TABLE patient_attribute ADD COLUMN typeUuid TEXT',
      'CREATE INDEX attributePatient ON patient_attribute (patientUuid)',
      'CREATE INDEX identifierPatient ON patient_identifier (patientUuid)',
      'CREATE INDEX identifierPrimary ON patient_identifier (primaryIdentifier)',
      'CREATE INDEX encounterPatient ON encounter (patientUuid, encounterDateTime)',
      'CREATE INDEX encounterTime ON encounter (encounterDateTime, patientUuid)',
      'CREATE INDEX observationEncounter ON observation (encounterUuid)',
      'CREATE INDEX observationPatient ON observation (patientUuid, conceptName)',
      'CREATE INDEX observationVisit ON observation (visitUuid)',
      'CREATE INDEX visitPatient ON visit (patientUuid, startDatetime)',
      'CREATE INDEX addressId ON address_hierarchy_entry (id)',
      'CREATE INDEX addressParent ON address_hierarchy_entry (parentId)',
      'CREATE INDEX addressName ON address_hierarchy_entry (levelId, name)',
      'CREATE TABLE postponed_object (url TEXT NOT NULL PRIMARY KEY, category TEXT NOT NULL, uuid TEXT NOT NULL)',
      // The rest is explained in `search/patientIndex.ts`.
      `CREATE TABLE patient_search (position INTEGER PRIMARY KEY, patientUuid TEXT NOT NULL UNIQUE,
        names TEXT NOT NULL, identifiers TEXT NOT NULL, attributes TEXT NOT NULL, address TEXT NOT NULL, listed TEXT NOT NULL)`,
      'CREATE INDEX searchTexts ON patient_search (position, patientUuid, names, identifiers, attributes, address)',
      'CREATE TABLE patient_text_due (position INTEGER PRIMARY KEY)',
      `CREATE VIRTUAL TABLE patient_text USING fts5 (names, identifiers, attributes, address,
        tokenize = 'trigram case_sensitive 1', detail = column, content = '', contentless_delete = 1)`,
    ],
    CopyOver: [storeAllPatientsAgain],
  },
  { from: 4, Queries: [], CopyOver: [foldAgain] },
  { from: 5, Queries: [], CopyOver: [foldAgain] },
  // Of a long history most is observations: what is asked without them is read from here.
  { from: 6, Queries: [`CREATE INDEX encounterRest ON encounter (patientUuid, encounterDateTime, ${ENCOUNTER_REST})`] },
  {
    from: 7,
    Queries: [
      'DROP INDEX identifierPrimary',
      'CREATE INDEX identifierPrimary ON patient_identifier (primaryIdentifier COLLATE NOCASE)',
    ],
    CopyOver: [foldAgain],
  },
  { from: 8, Queries: [], CopyOver: [foldAgain] },
]
