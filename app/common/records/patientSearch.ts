/** What a patient may be searched by. Texts are matched as typed, in any case and anywhere in a value. */
export interface PatientSearchParameters {
  /** Words that must each be found in a name or an identifier. */
  readonly q?: string
  /** Words that must all be found in one identifier. */
  readonly identifier?: string
  readonly identifierPrefix?: string
  /** The part of the address that is searched and answered, as "cityVillage" or "city_village". */
  readonly addressFieldName?: string
  readonly addressFieldValue?: string
  readonly customAttribute?: string
  /** Names of the attribute types that `customAttribute` is looked for in. */
  readonly patientAttributes?: readonly string[]
  /** Further parts of the address that are answered. */
  readonly addressSearchResultsConfig?: readonly string[]
  /** No patient on a device meets it. */
  readonly programAttributeFieldValue?: string
  /** Only patients created or seen in the last so many days. */
  readonly duration?: number | string
  /** Patients to skip. */
  readonly startIndex?: number
}

/**
 * One patient found. Without a `uuid` it says that another search was still running: ask again with the latest text.
 */
export interface PatientSearchRow {
  readonly uuid?: string
  readonly givenName?: string | null
  readonly middleName?: string | null
  readonly familyName?: string | null
  readonly gender?: string | null
  readonly birthdate?: string | null
  readonly dateCreated?: string
  readonly age?: number | null
  readonly identifier?: string | null
  /** JSON text of a map from identifier type to identifier. */
  readonly extraIdentifiers?: string
  /** The values of the address parts asked for, each under both spellings of its name. */
  readonly addressFieldValue?: Readonly<Record<string, string | null>>
  /** JSON text of a map from attribute type to value. */
  readonly customAttribute?: string
  readonly attributeName?: string | null
  readonly attributeValue?: string | null
  readonly attributeFormat?: string | null
  /** The patient's values of a program attribute, from a store that knows of programs. */
  readonly patientProgramAttributeValue?: string | null
  readonly image?: string
}

export interface PatientSearchAnswer {
  readonly data: { readonly pageOfResults: readonly PatientSearchRow[] }
}
