import type { Translation } from '../../page/translation'

export interface MappedConcept {
  readonly name?: string
  readonly shortName?: string | null
  readonly mappings?: readonly { readonly source?: string; readonly code?: string }[] | null
}

/** The concept's code in the given source, which may be a key; else its short name; else its name. */
export function abbreviationOf(concept: MappedConcept, source: string | undefined, texts: Translation) {
  const code = source && concept.mappings?.find(mapping => mapping.source === source)?.code
  return (code && texts.translate(code)) || concept.shortName || concept.name
}

export interface TemplateConcept {
  readonly displayString?: string
  readonly names?: readonly { readonly name?: string; readonly conceptNameType?: string | null }[]
}

/** What a form is called on the screen. */
export function templateName({ displayString = '', names = [] }: TemplateConcept): string {
  if (names.length === 1) return names[0]?.name || displayString
  return (names.length === 2 && names.find(({ conceptNameType }) => conceptNameType === 'SHORT')?.name) || displayString
}
