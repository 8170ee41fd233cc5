/** How what is known of a patient is put into words. */

export const titleCase = (text?: string | null): string =>
  (text ?? '').replace(/[\p{L}\p{N}_]\S*/gu, word => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())

export function booleanFilter<T>(value: T): T | 'Yes' | 'No' {
  if (typeof value !== 'boolean') return value
  return value ? 'Yes' : 'No'
}

/** The server gives yes and no as texts. */
const ANSWERS = new Map<unknown, boolean>([
  ['true', true],
  ['false', false],
])

/** A coded answer is a record with a `display`. */
export function attributeText(value: unknown, translate: (text: string) => string = String): string {
  const answer = ANSWERS.get(value) ?? value
  if (typeof answer === 'boolean') return translate(booleanFilter(answer) as string)
  return String((value as { readonly display?: unknown } | null)?.display ?? value ?? '')
}

/** The words of a text that is markup, without its tags. */
export const wordsOf = (markup?: string | null): string =>
  markup ? new DOMParser().parseFromString(markup, 'text/html').body.textContent.trim() : ''
