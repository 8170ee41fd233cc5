/**
 * Describes, as plain data, the SQLite tables of the offline store: one record for patient
 * databases, one for the metadata database. `initializeOfflineSchema` picks a record by the
 * database's name and, if the stored version is below 3, hands its tables to `createTable`; the
 * migrations then run on top. `tables.ts` merges both records and adds the columns and the table
 * that migrations brought. `as const satisfies` checks the shape and still keeps the literal names
 * and types.
 */
export type ColumnType = 'INTEGER' | 'STRING' | 'DATE_TIME' | 'OBJECT' | 'ARRAY_BUFFER' | 'BOOLEAN'

/**
 * Serves the tables below and those that a migration brings along. The lists are readonly because
 * `as const` makes readonly arrays, which would not fit a mutable array type.
 */
export interface TableDefinition {
  /**
   * The name in SQL; the key in the record, such as `PatientAddress`, is for TypeScript alone.
   * Migrations repeat this name, as in `ALTER TABLE patient_attribute`, and also run on a new
   * database, so they would fail there if it changed.
   */
  readonly tableName: string
  /**
   * A column that a migration adds is entered in `tables.ts` instead: `requestJson` is TEXT in its
   * ALTER statement and OBJECT there. If it stood here too, a new database would already have it,
   * and the ALTER would fail on a duplicate column.
   */
  readonly columns: Readonly<Record<string, ColumnType>>
  /** Columns that may stay empty; every other one must hold a value. */
  readonly nullableColumns?: readonly string[]
  /**
   * Several columns form one key together: `patient_identifier` has `typeUuid` with `patientUuid`,
   * so a patient has one row for each type. `patient_address` has `patientUuid` alone, hence one
   * address for a patient.
   */
  readonly primaryKeyColumns: readonly string[]
  /** A row that is written without a key gets the next number. The key must be one column, of whole numbers. */
  readonly autoIncrement?: boolean
  /**
   * A second identity beside the primary key. In `error_log` the key is `uuid`, and this names the
   * URL and payload of the failed request.
   */
  readonly uniqueKeyColumns?: readonly string[]
  /**
   * SQLite keeps the names of indexes and tables of a database in one namespace, so a name here
   * must differ from those in other tables and in the migrations.
   */
  readonly indexes?: readonly { readonly indexName: string; readonly columnNames: readonly string[] }[]
}

/** The columns of `patient_address` that take the fields of the same names from a person's address. */
export const addressColumns = [
  'address1',
  'address2',
  'cityVillage',
  'stateProvince',
  'postalCode',
  'country',
  'countyDistrict',
  'address3',
  'address4',
  'address5',
  'address6',
] as const

/**
 * `texts(['address1', 'country'])` gives `{ address1: 'STRING', country: 'STRING' }`. The cast
 * restores the names that `Object.fromEntries` forgets, so the compiler still knows the columns of
 * `patient_address`.
 */
const texts = <Name extends string>(names: readonly Name[]) =>
  Object.fromEntries(names.map(name => [name, 'STRING'])) as Record<Name, 'STRING'>

/**
 * Stands in both records, so each kind of database has a marker table of its own. `tables.ts`
 * merges the records by key and the later one wins, so this object has to fit both.
 */
const EventLogMarker = {
  tableName: 'event_log_marker',
  columns: { markerName: 'STRING', lastReadEventUuid: 'STRING', filters: 'OBJECT', lastReadTime: 'DATE_TIME' },
  nullableColumns: ['lastReadEventUuid', 'filters'],
  primaryKeyColumns: ['markerName'],
} as const satisfies TableDefinition

/** Tables of every patient database at version 3. Released: what a later version needs is added in `migrations.ts`. */
export const SchemaDefinitions = {
  AddressHierarchyLevel: {
    tableName: 'address_hierarchy_level',
    columns: {
      addressHierarchyLevelId: 'INTEGER',
      name: 'STRING',
      parentLevelId: 'INTEGER',
      addressField: 'STRING',
      uuid: 'STRING',
      required: 'INTEGER',
    },
    nullableColumns: ['name', 'parentLevelId', 'addressField'],
    primaryKeyColumns: ['uuid'],
  },
  AddressHierarchyEntry: {
    tableName: 'address_hierarchy_entry',
    columns: {
      id: 'INTEGER',
      name: 'STRING',
      levelId: 'INTEGER',
      parentId: 'INTEGER',
      userGeneratedId: 'STRING',
      uuid: 'STRING',
    },
    nullableColumns: ['name', 'parentId', 'userGeneratedId'],
    primaryKeyColumns: ['uuid'],
  },
  EventLogMarker,
  PatientAttributeType: {
    tableName: 'patient_attribute_type',
    columns: { attributeTypeId: 'INTEGER', attributeName: 'STRING', format: 'STRING', uuid: 'STRING' },
    nullableColumns: ['format'],
    primaryKeyColumns: ['uuid'],
  },
  PatientAttribute: {
    tableName: 'patient_attribute',
    columns: { attributeTypeId: 'INTEGER', attributeValue: 'STRING', patientUuid: 'STRING', uuid: 'STRING' },
    primaryKeyColumns: ['uuid'],
  },
  Patient: {
    tableName: 'patient',
    columns: {
      givenName: 'STRING',
      middleName: 'STRING',
      familyName: 'STRING',
      gender: 'STRING',
      voided: 'BOOLEAN',
      birthdate: 'DATE_TIME',
      dateCreated: 'DATE_TIME',
      patientJson: 'OBJECT',
      uuid: 'STRING',
    },
    nullableColumns: ['givenName', 'middleName', 'familyName', 'gender', 'birthdate'],
    primaryKeyColumns: ['uuid'],
    indexes: [
      { indexName: 'givenNameIndex', columnNames: ['givenName'] },
      { indexName: 'middleNameIndex', columnNames: ['middleName'] },
      { indexName: 'familyNameIndex', columnNames: ['familyName'] },
    ],
  },
  PatientAddress: {
    tableName: 'patient_address',
    columns: { ...texts(addressColumns), patientUuid: 'STRING' },
    nullableColumns: addressColumns,
    primaryKeyColumns: ['patientUuid'],
  },
  Visit: {
    tableName: 'visit',
    columns: { uuid: 'STRING', patientUuid: 'STRING', startDatetime: 'DATE_TIME', visitJson: 'OBJECT' },
    primaryKeyColumns: ['uuid'],
  },
  Encounter: {
    tableName: 'encounter',
    columns: {
      uuid: 'STRING',
      patientUuid: 'STRING',
      encounterDateTime: 'DATE_TIME',
      encounterType: 'STRING',
      providerUuid: 'STRING',
      visitUuid: 'STRING',
      encounterJson: 'OBJECT',
    },
    nullableColumns: ['visitUuid'],
    primaryKeyColumns: ['uuid'],
  },
  Observation: {
    tableName: 'observation',
    columns: {
      uuid: 'STRING',
      encounterUuid: 'STRING',
      visitUuid: 'STRING',
      patientUuid: 'STRING',
      conceptName: 'STRING',
      observationJson: 'OBJECT',
    },
    nullableColumns: ['visitUuid'],
    primaryKeyColumns: ['uuid'],
  },
  ErrorLog: {
    tableName: 'error_log',
    columns: {
      uuid: 'STRING',
      failedRequestUrl: 'STRING',
      logDateTime: 'DATE_TIME',
      responseStatus: 'INTEGER',
      stackTrace: 'OBJECT',
      requestPayload: 'OBJECT',
      provider: 'OBJECT',
    },
    nullableColumns: ['responseStatus'],
    primaryKeyColumns: ['uuid'],
    uniqueKeyColumns: ['failedRequestUrl', 'requestPayload'],
  },
  PatientIdentifier: {
    tableName: 'patient_identifier',
    columns: {
      typeUuid: 'STRING',
      identifier: 'STRING',
      primary: 'BOOLEAN',
      primaryIdentifier: 'STRING',
      extraIdentifiers: 'OBJECT',
      patientUuid: 'STRING',
      identifierJson: 'OBJECT',
    },
    nullableColumns: ['identifier', 'primaryIdentifier', 'extraIdentifiers'],
    primaryKeyColumns: ['typeUuid', 'patientUuid'],
  },
  LabOrderResult: {
    tableName: 'lab_order_result',
    columns: { patientUuid: 'STRING', labOrderResultsJson: 'OBJECT' },
    primaryKeyColumns: ['patientUuid'],
  },
} as const satisfies Record<string, TableDefinition>

/** Tables of the metadata database, which all patient databases of the device share. */
export const MetaDataSchemaDefinitions = {
  Concept: {
    tableName: 'concept',
    columns: { data: 'OBJECT', uuid: 'STRING', name: 'STRING', parents: 'OBJECT' },
    primaryKeyColumns: ['uuid'],
  },
  Configs: {
    tableName: 'configs',
    columns: { key: 'STRING', value: 'OBJECT', etag: 'STRING' },
    nullableColumns: ['etag'],
    primaryKeyColumns: ['key'],
  },
  ReferenceData: {
    tableName: 'reference_data',
    columns: { key: 'STRING', data: 'OBJECT', etag: 'STRING' },
    nullableColumns: ['etag'],
    primaryKeyColumns: ['key'],
  },
  LoginLocations: {
    tableName: 'login_locations',
    columns: { uuid: 'STRING', value: 'OBJECT' },
    primaryKeyColumns: ['uuid'],
  },
  EventLogMarker,
  Form: {
    tableName: 'form',
    columns: { name: 'STRING', uuid: 'STRING', version: 'STRING', resources: 'OBJECT' },
    primaryKeyColumns: ['uuid'],
  },
} as const satisfies Record<string, TableDefinition>
