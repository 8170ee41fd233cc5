export interface ConceptName {
  readonly name: string
  readonly locale?: string | null
  readonly conceptNameType?: string | null
}

/** The full name of a concept in English, by which the app knows it, whatever the language of its user is. */
export const englishName = (names: readonly ConceptName[] | null | undefined): string | undefined =>
  names?.find(({ conceptNameType, locale }) => conceptNameType === 'FULLY_SPECIFIED' && locale?.startsWith('en'))?.name
