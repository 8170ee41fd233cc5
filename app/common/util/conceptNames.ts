import { otherLanguage } from './language'

export interface ConceptName {
  readonly name: string
  readonly locale?: string | null
  readonly conceptNameType?: string | null
}

type NameType = 'SHORT' | 'FULLY_SPECIFIED'

/**
 * Of the names that a concept has in all languages, the one for the page's. Names that tell no language are everybody's,
 * and whoever reads another than English gets any rather than none.
 */
export function nameOfType(names: readonly ConceptName[] | null | undefined, type: NameType): string | undefined {
  const language = otherLanguage()?.slice(0, 2) ?? 'en'
  const all = names?.filter(({ conceptNameType }) => conceptNameType === type) ?? []
  const own = all.find(({ locale }) => !locale || locale.startsWith(language))
  return (own ?? (otherLanguage() ? all[0] : undefined))?.name
}

/** The one by which settings and this app know a concept, whatever the page's language is. */
export const englishName = (names: readonly ConceptName[] | null | undefined): string | undefined =>
  names?.find(({ conceptNameType, locale }) => conceptNameType === 'FULLY_SPECIFIED' && locale?.startsWith('en'))?.name
