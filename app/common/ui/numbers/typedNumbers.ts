const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)$/

/** In any other language a comma may group thousands, so nobody can know what was meant. */
const hasDecimalComma = () => /^(es|fr|pt)\b/.test(document.documentElement.lang)

/** What was typed, with a point as decimal sign. A text that is no number comes back as it was typed. */
export function readTyped(typed: string): string {
  const text = typed.trim()
  const withPoint = hasDecimalComma() ? text.replace(',', '.') : text
  return NUMBER.test(withPoint) ? withPoint : text
}

/** Whether a number field's value is something that was typed and is no number, such as "3-4". It must not be saved. */
export const isUnreadable = (value: unknown): boolean =>
  typeof value === 'string' && value.trim() !== '' && !(NUMBER.test(value.trim()) && Number.isFinite(Number(value)))

/** A value as it stands in a number field of the page's language. */
export function asTyped(value: string | number | null | undefined): string {
  if (typeof value !== 'number')
    return hasDecimalComma() && !isUnreadable(value) ? (value ?? '').replace('.', ',') : (value ?? '')
  if (!Number.isFinite(value)) return ''
  const text = String(value)
  return asTyped(text.includes('e-') ? value.toFixed(12).replace(/\.?0+$/, '') : text)
}
