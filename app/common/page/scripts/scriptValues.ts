/**
 * How values cross between the page and a script: JSON with dates marked; nothing is the empty text.
 * An unset argument is marked too. JSON would make it null, and to a rule such as `value >= 0` null is a number.
 */
export function encodeValue(value: unknown): string {
  const text = JSON.stringify(value, function (this: Record<string, unknown>, key, plain) {
    const original = this[key]
    if (original instanceof Date) return { $date: original.getTime() }
    return original === undefined && Array.isArray(this) ? { $unset: true } : plain
  })
  return text ?? ''
}

export function decodeValue(text: string): unknown {
  if (text === '') return undefined
  return JSON.parse(text, (_, value) => (value?.$date === undefined ? value : new Date(value.$date ?? Number.NaN)))
}
