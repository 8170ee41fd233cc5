/** In any other language a comma may group thousands. */
export const hasDecimalComma = (): boolean => /^(es|fr|pt)\b/.test(document.documentElement.lang)

const DECIMAL = /^([-+]?\d*)\.(\d+)$/

/** The same for a value that is known to be a number, also as a text, which keeps all its digits. */
export const withDecimalSign = (value: unknown): unknown =>
  hasDecimalComma() && DECIMAL.test(String(value)) ? String(value).replace(DECIMAL, '$1,$2') : value

/** A number as people of the page's language write it: to them "2.125" may be two thousand. Any other value as it is. */
export const asWritten = (value: unknown): string =>
  typeof value === 'number' && hasDecimalComma() ? String(value).replace('.', ',') : String(value)
