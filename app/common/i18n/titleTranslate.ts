import type { Translation } from '../page/translation'

/** Whatever configuration gives a title to: tabs, sections, boards, extensions. */
export interface Titled {
  readonly translationKey?: string
  readonly dashboardName?: string
  readonly title?: string
  readonly label?: string
  readonly display?: string
}

/** The title to show of a record, or of a text that may be a key. */
export function titleTranslate(translate: Translation['translate'], input: Titled | string): string
export function titleTranslate(
  translate: Translation['translate'],
  input: Titled | string | null | undefined,
): string | null | undefined
export function titleTranslate(
  translate: Translation['translate'],
  input: Titled | string | null | undefined,
): string | null | undefined {
  if (typeof input === 'string') return input && translate(input)
  if (!input) return input
  const { translationKey: key, dashboardName, title, label, display } = input
  const text = key && translate(key)
  // New texts reach a tablet only with the next app, and until then a key would be read.
  return (text !== key && text) || dashboardName || title || label || display || key || ''
}
