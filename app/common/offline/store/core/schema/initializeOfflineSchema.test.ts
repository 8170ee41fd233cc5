// @vitest-environment node
import initSqlite from '@sqlite.org/sqlite-wasm'
import { expect, it } from 'vitest'
import { anEncounter, attributeTypes, people } from '../../../../records/testRecords'
import { Databases } from '../databases'
import { storeOperations } from '../operations'
import { indexPatient, type ListedPatient } from '../search/patientIndex'
import { select, upsert } from '../sql/rows'
import type { Sql } from '../sql/sql'
import { WasmSql } from '../sql/wasmSql'
import { insertEncounter } from '../tables/encounterDbService'
import { createTable } from './createTable'
import { MetaDataSchemaDefinitions, SchemaDefinitions, type TableDefinition } from './definitions'
import { initializeOfflineSchema, migrate } from './initializeOfflineSchema'
import { patientMigrations } from './migrations'

const sqlite = await initSqlite()
/**
 * Each call opens another empty database in memory. A test that opens the same one again, as after
 * a restart, must therefore hold on to the `Sql` it got.
 */
const newFile = () => new WasmSql(sqlite, new sqlite.oo1.DB(':memory:'))
const tableNames = (sql: Sql) => sql.rows("SELECT name FROM sqlite_schema WHERE type = 'table'").map(({ name }) => name)

/**
 * A patient database as version 3 left it: a patient whose phone number has changed since, with the old row still
 * there.
 */
function databaseOfVersion3(): Sql {
  const sql = databaseOfVersion(3)
  const { meena } = people
  const [identifier] = meena.identifiers ?? []
  const row = {
    uuid: meena.uuid,
    voided: false,
    dateCreated: '2026-11-02T08:15:00Z',
    patientJson: meena,
    givenName: 'Meena',
  }
  upsert(sql, SchemaDefinitions.Patient, row)
  upsert(sql, SchemaDefinitions.PatientAttributeType, {
    attributeTypeId: 0,
    attributeName: 'phoneNumber',
    uuid: attributeTypes.phone.uuid,
  })
  // This row still says 0000, while `patientJson` above has the present number. The step from
  // version 3 writes the patient again from that JSON, which must replace this row.
  upsert(sql, SchemaDefinitions.PatientAttribute, {
    attributeTypeId: 0,
    attributeValue: '0000',
    patientUuid: meena.uuid,
    uuid: 'old',
  })
  const identifierRow = {
    typeUuid: 'type',
    identifier: 'ZAN200900',
    primary: true,
    patientUuid: meena.uuid,
    identifierJson: identifier,
  }
  upsert(sql, SchemaDefinitions.PatientIdentifier, identifierRow)
  upsert(sql, SchemaDefinitions.EventLogMarker, {
    markerName: 'patient',
    lastReadEventUuid: 'event 7',
    lastReadTime: '2026-11-02T08:15:00Z',
  })
  return sql
}

it('brings a database of the oldest version up to date with everything in it', () => {
  const sql = databaseOfVersion3()
  // The store asks for databases by name: the prepared one answers to Zanvik, and any other name,
  // such as that of the metadata, gets a new file.
  const store = storeOperations(new Databases(name => (name === 'Zanvik' ? sql : newFile())), 'Zanvik')
  const find = (customAttribute: string) =>
    store.search({ customAttribute, patientAttributes: ['phoneNumber'] }).data.pageOfResults.length
  expect(store.getPatientByUuid(people.meena.uuid)).toEqual({ patient: people.meena })
  expect(store.search({ q: 'mee 2009' }).data.pageOfResults).toHaveLength(1)
  expect([find('98765'), find('0000')]).toEqual([1, 0])
  expect(store.getMarker('patient')?.lastReadEventUuid).toBe('event 7')
})

/** An empty patient database, with the tables that this version had. */
function databaseOfVersion(version: number): Sql {
  const sql = newFile()
  for (const table of Object.values(SchemaDefinitions)) createTable(sql, table)
  // A step leads from its `from` to the next version, so version 6 takes those from 3, 4 and 5.
  const steps = patientMigrations.filter(({ from }) => from < version)
  // `CopyOver` is emptied because those functions expect the newest tables, and there are no rows
  // here to fill anything from.
  migrate(
    sql,
    steps.map(step => ({ ...step, CopyOver: [] })),
  )
  // `migrate` does not record a version. Without this line the database would count as version 0,
  // and opening it would try to create its tables again.
  sql.run(`PRAGMA user_version = ${version}`)
  return sql
}

const listed: ListedPatient = {
  uuid: 'patient',
  gender: 'M',
  birthdate: null,
  dateCreated: 0,
  identifiers: [],
  primaryIdentifier: null,
  extraIdentifiers: null,
  attributes: [],
  address: {},
}

// Each number is a version whose own step folds names again. For version 8, `đuc` is picked out by
// its sign beyond ASCII, differs from what `withoutAccents` makes of it, and is indexed anew from
// the `listed` JSON.
it.each([
  [4, 'a final sigma', 'Νίκος', 'νίκος'],
  [5, 'a letter and its mark apart', 'Jose\u0301', 'jose\u0301'],
  [7, 'a typeset apostrophe', 'O\u2019Brien', 'o\u2019brien'],
  [8, 'a stroke through a letter', 'Đức', 'đuc'],
])('still finds a name that version %i has kept with %s', (version, _, givenName, kept) => {
  const sql = databaseOfVersion(version)
  // `indexPatient` leaves `patient_text` to be filled just before the commit, hence the
  // transaction.
  sql.transaction(() => indexPatient(sql, { ...listed, givenName }))
  // Puts the older folding in place of the present one. `listed` keeps the name as it was given,
  // and that is what the row is rebuilt from.
  sql.run('UPDATE patient_search SET names = ?', [kept])
  const store = storeOperations(new Databases(name => (name === 'Zanvik' ? sql : newFile())), 'Zanvik')
  expect(store.search({ q: givenName }).data.pageOfResults).toHaveLength(1)
})

it('opens a database of version 6 with whatever encounters are in it, and gives them by their dates', () => {
  const sql = databaseOfVersion(6)
  // 1500 arrays inside each other are more than the 1000 levels that SQLite's JSON functions
  // accept. The step from version 6 indexes an expression over the stored encounters, so one that
  // failed on this row would undo the whole update.
  const nested = JSON.parse(`${'['.repeat(1500)}${']'.repeat(1500)}`)
  const encounters = [
    anEncounter({ encounterUuid: 'c', encounterDateTime: '2026-01-01T00:00:00.000Z' }),
    anEncounter({ encounterUuid: 'a', encounterDateTime: '2026-02-01T00:00:00.000Z', disposition: nested }),
    anEncounter({ encounterUuid: 'b', encounterDateTime: '2026-03-01T00:00:00.000Z' }),
  ]
  // Stored as b, a, c, so that neither the order of writing nor that of the uuids gives the
  // expected c, a, b.
  for (const encounter of encounters.toReversed()) insertEncounter(sql, encounter)
  const store = storeOperations(new Databases(name => (name === 'Zanvik' ? sql : newFile())), 'Zanvik')
  for (const withoutObservations of [true, false]) {
    const stored = store.getEncountersByPatientUuid(people.meena.uuid, { withoutObservations })
    expect(stored.map(({ encounter }) => encounter.encounterUuid)).toEqual(['c', 'a', 'b'])
    expect(stored[1]?.encounter.disposition).toEqual(nested)
  }
})

it('opens an older database that a full disk keeps from being brought up to date, which the next start does', () => {
  const sql = databaseOfVersion(6)
  insertEncounter(sql, anEncounter())
  // New `Databases` over the same file stand for a new start of the app.
  const open = () => storeOperations(new Databases(name => (name === 'Zanvik' ? sql : newFile())), 'Zanvik')
  const version = () => sql.rows('PRAGMA user_version')[0]?.user_version
  const { run } = sql
  // The version is written last, so the failure comes after the other statements of the update
  // have run, and these must be rolled back. Version 6 is usable, so the failure is logged and not
  // thrown.
  sql.run = (statement, values) => {
    if (statement.startsWith('PRAGMA user_version')) throw new Error('disk I/O error')
    run.call(sql, statement, values)
  }
  expect(open().getEncountersByPatientUuid(people.meena.uuid, { withoutObservations: true })).toHaveLength(1)
  expect(version()).toBe(6)
  sql.run = run
  open().getAllLogs()
  expect(version()).toBeGreaterThan(6)
})

it('gives each kind of database its own tables, once', () => {
  const files = new Map<string, Sql>()
  const databases = new Databases(name => files.get(name) ?? (files.set(name, newFile()).get(name) as Sql))
  const ofPatients = Object.values(SchemaDefinitions).map(({ tableName }) => tableName)
  const ofMetaData = Object.values(MetaDataSchemaDefinitions).map(({ tableName }) => tableName)
  // The metadata must match exactly, since its migration adds just an index. Patient databases
  // also get tables from migrations, such as `patient_search` and those FTS5 makes for itself, so
  // they are asked only to contain the defined ones.
  expect(tableNames(databases.named('metaData')).sort()).toEqual([...ofMetaData].sort())
  for (const name of ['Zanvik', 'Ward 7_db'])
    expect(tableNames(databases.named(name))).toEqual(expect.arrayContaining(ofPatients))
  expect(databases.named('Zanvik')).toBe(databases.named('Zanvik'))
})

it('leaves a database as it was when it cannot be brought up to date', () => {
  const sql = databaseOfVersion3()
  // The step from version 3 creates a table of this name after its ALTER statements, so it fails
  // halfway. Version 3 is below the usable one, so the error is thrown on.
  sql.run('CREATE TABLE postponed_object (other TEXT)')
  expect(() => initializeOfflineSchema(sql, 'Zanvik')).toThrow('postponed_object')
  expect(sql.rows('PRAGMA user_version')).toEqual([{ user_version: 3 }])
  expect(sql.rows('SELECT attributeValue FROM patient_attribute')).toEqual([{ attributeValue: '0000' }])
})

it('numbers the rows of a new table by itself if that asks for it, and gives back bytes as they were', () => {
  const sql = newFile()
  const Scan = {
    tableName: 'scan',
    columns: { number: 'INTEGER', content: 'ARRAY_BUFFER' },
    primaryKeyColumns: ['number'],
    autoIncrement: true,
  } as const satisfies TableDefinition
  // `migrate` does not look at `from`; choosing the steps is up to its caller. The index shows
  // that a new table exists before the queries of its step run.
  migrate(sql, [{ from: 9, SchemaDefinitions: { Scan }, Queries: ['CREATE INDEX scanContent ON scan (content)'] }])
  const content = Uint8Array.from([0, 127, 255]).buffer
  // The first row gets 1, the second brings its own 7, and the third gets 8, the number after the
  // highest.
  for (const row of [{ content }, { number: 7, content }, { content }]) upsert(sql, Scan, row)
  const rows = select<{ number: number; content: ArrayBuffer }>(sql, Scan, ['number', 'content'])
  expect(rows.map(({ number }) => number)).toEqual([1, 7, 8])
  expect(rows.map(row => [...new Uint8Array(row.content)])).toEqual(Array(3).fill([0, 127, 255]))
})
