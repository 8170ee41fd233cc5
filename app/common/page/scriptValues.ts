/** How values cross between the page and a script: JSON with dates marked; nothing is the empty text. */
export function encodeValue(value: unknown): string {
  const text = JSON.stringify(value, function (this: Record<string, unknown>, key, plain) {
    const original = this[key]
    return original instanceof Date ? { $date: original.getTime() } : plain
  })
  return text ?? ''
}

export function decodeValue(text: string): unknown {
  if (text === '') return undefined
  return JSON.parse(text, (_, value) => (value && typeof value === 'object' && '$date' in value ? new Date(value.$date) : value))
}
