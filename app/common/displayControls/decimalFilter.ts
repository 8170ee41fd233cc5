/** A dose as it was given, without a useless ".0". What is no number stays as it is. */
export function decimalFilter<T>(value: T): T | number | '' {
  if (value === null) return ''
  const isNumberText = typeof value === 'string' && value.trim() !== '' && Number.isFinite(Number(value))
  return isNumberText ? Number(value) : value
}
