import { asWritten, hasDecimalComma } from '../../util/text/decimalSign'

const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)$/

/** Beside a decimal comma "5.000" is five to some and five thousand to others, as "5,000" is beside a point. */
const GROUPED = /^[+-]?[1-9]\d{0,2}\.\d{3}$/

/**
 * What was typed, with a point as decimal sign. A text that is no number comes back as it was typed, save that thousands
 * are grouped by a comma.
 */
export function readTyped(typed: string): string {
  const text = typed.trim()
  if (!hasDecimalComma()) return text
  if (GROUPED.test(text)) return text.replace('.', ',')
  const withPoint = text.replace(',', '.')
  return NUMBER.test(withPoint) ? withPoint : text
}

/** Whether a number field's value is something that was typed and is no number, such as "3-4". It must not be saved. */
export const isUnreadable = (value: unknown): boolean =>
  typeof value === 'string' && value.trim() !== '' && !(NUMBER.test(value.trim()) && Number.isFinite(Number(value)))

function textAsTyped(text: string): string {
  if (!hasDecimalComma()) return text
  const withPoint = text.replace(',', '.')
  if (isUnreadable(text)) return GROUPED.test(withPoint) ? withPoint : text
  return text.replace('.', ',')
}

/** A value as it stands in a number field of the page's language. */
export function asTyped(value: string | number | null | undefined): string {
  if (typeof value !== 'number') return textAsTyped(value ?? '')
  if (!Number.isFinite(value)) return ''
  const text = asWritten(value)
  return text.includes('e-') ? textAsTyped(value.toFixed(12).replace(/\.?0+$/, '')) : text
}
