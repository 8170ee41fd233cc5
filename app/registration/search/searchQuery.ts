/** What can be typed. The screen's address holds it under the same names, so that Back repeats a search. */
export const TYPED = [
  'registrationNumber',
  'name',
  'addressFieldValue',
  'customAttribute',
  'programAttributeFieldValue',
] as const

export type SearchParameters = Record<(typeof TYPED)[number], string>

export const QUERY_KEYS = [
  ...TYPED,
  'programAttributeFieldName',
  'patientAttributes',
  'addressSearchResultsConfig',
  'personSearchResultsConfig',
] as const

export type SearchQuery = Partial<Record<(typeof QUERY_KEYS)[number], string | readonly string[]>>

export const typedIn = (query: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(TYPED.map(key => [key, String(query[key] ?? '')])) as SearchParameters

/** A move keeps every parameter that it doesn't name, so this names all. */
export const wholeQuery = (query: SearchQuery) =>
  Object.fromEntries(QUERY_KEYS.map(key => [key, query[key]?.length ? query[key] : undefined]))
