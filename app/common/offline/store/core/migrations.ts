/*
 * Holds the SQL steps that lift a stored database to the next version. openSchema picks the
 * function for its kind of database, runs the steps whose `from` is not below the stored version,
 * and writes the new version number in the same transaction. A new database gets its tables from
 * the definitions and then runs the steps too, so those definitions must not already hold a column
 * or index that a step adds.
 */
import { createTable } from './createTable'
import { createPatientIndex } from './patientIndex'
import { getPatientByUuid, writePatient } from './patients'
import type { Sql } from './sql'
import { tables } from './tables'

interface Migration {
  readonly from: number
  readonly metaData: (sql: Sql) => void
  readonly patients: (sql: Sql) => void
}

const run = (sql: Sql, statements: readonly string[]) => {
  for (const statement of statements) sql.run(statement)
}

/** Fills what is new and lets go of rows that earlier versions left behind. */
function storeAllPatientsAgain(sql: Sql): void {
  for (const { uuid } of sql.rows('SELECT uuid FROM patient WHERE voided = 0')) {
    // A row that yields no profile is passed over and stays as it is.
    const profile = getPatientByUuid(sql, String(uuid))
    if (profile) writePatient(sql, profile)
  }
}

/** The steps from each released version to the next. They only add, so that an older app can still read the database. */
export const migrations: readonly Migration[] = [
  {
    from: 3,
    metaData: sql => run(sql, ['CREATE INDEX conceptName ON concept (name)']),
    patients: sql => {
      run(sql, [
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
      ])
      createTable(sql, tables.PostponedObject)
      createPatientIndex(sql)
      // Comes last, because writePatient also fills the search tables, and these must exist by
      // then.
      storeAllPatientsAgain(sql)
    },
  },
]
