/** In any other language a comma may group thousands. */
export const hasDecimalComma = (): boolean => /^(es|fr|pt)\b/.test(document.documentElement.lang)

/** A number as people of the page's language write it: to them "2.125" may be two thousand. Any other value as it is. */
export const asWritten = (value: unknown): string =>
  typeof value === 'number' && hasDecimalComma() ? String(value).replace('.', ',') : String(value)
