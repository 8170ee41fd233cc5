const inOrder = (_: string, part: unknown) =>
  part && typeof part === 'object' && !Array.isArray(part)
    ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
    : part

/** The text of a record as it is stored, the same for equal records whatever the order of their fields. */
const recordText = (record: unknown): string => JSON.stringify(record, inOrder) ?? ''

export const sameRecord = (a: unknown, b: unknown): boolean => a === b || recordText(a) === recordText(b)

/** The records of which there is no equal among the `others`. */
export function without<T>(records: readonly T[], others: readonly T[]): readonly T[] {
  const texts = new Set(others.map(recordText))
  return records.filter(record => !texts.has(recordText(record)))
}
