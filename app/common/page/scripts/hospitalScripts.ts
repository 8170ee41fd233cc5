/** The records that the implementation's scripts find when they run, by the name of the file. */
export const SCRIPT_NAMESPACES = {
  'dbNameCondition.js': ['Zanvik.Common.Offline.dbNameCondition'],
  'fieldValidation.js': ['Zanvik.Registration.AttributesConditions'],
  'formConditions.js': ['Zanvik.ConceptSet.FormConditions'],
} as const satisfies Readonly<Record<string, readonly string[]>>
