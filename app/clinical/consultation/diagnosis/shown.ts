import type { Diagnosis } from '../../../common/domain/diagnosis'

const RATINGS: Readonly<Record<string, string>> = {
  PRIMARY: 'CLINICAL_DIAGNOSIS_PRIMARY_KEY',
  SECONDARY: 'CLINICAL_DIAGNOSIS_SECONDARY_KEY',
  CONFIRMED: 'CLINICAL_DIAGNOSIS_CONFIRMED_KEY',
  PRESUMED: 'CLINICAL_DIAGNOSIS_PRESUMED_KEY',
}

/** A status is the implementation's own text, or key. */
export const ratingKey = (rating: string) => RATINGS[rating] ?? rating

const keys = new WeakMap<Diagnosis, number>()
let lastKey = 0

/** A row keeps its field, and the focus in it, while others come and go. */
export function keyOf(row: Diagnosis): number {
  if (!keys.has(row)) keys.set(row, ++lastKey)
  return keys.get(row) as number
}
