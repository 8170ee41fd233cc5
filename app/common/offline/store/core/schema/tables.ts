import { MetaDataSchemaDefinitions, SchemaDefinitions, type TableDefinition } from './definitions'

/** All tables as they are now: those of version 3 with what `migrations.ts` has added since. */
export const tables = {
  ...SchemaDefinitions,
  ...MetaDataSchemaDefinitions,
  Patient: {
    ...SchemaDefinitions.Patient,
    /** What came with the patient in its request, such as the photo. */
    columns: { ...SchemaDefinitions.Patient.columns, requestJson: 'OBJECT' },
  },
  PatientAttribute: {
    ...SchemaDefinitions.PatientAttribute,
    /** Types are numbered anew with each list of them; this is what tells which one was meant. */
    columns: { ...SchemaDefinitions.PatientAttribute.columns, typeUuid: 'STRING' },
  },
  PostponedObject: {
    tableName: 'postponed_object',
    columns: { url: 'STRING', category: 'STRING', uuid: 'STRING' },
    primaryKeyColumns: ['url'],
  },
} as const satisfies Record<string, TableDefinition>
