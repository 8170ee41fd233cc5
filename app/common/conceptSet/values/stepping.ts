import type { Concept } from '../../domain/conceptMapper'

/** The next whole number up or down; none at the end of the normal range. An empty field starts at its low end. */
export function stepped(
  value: unknown,
  step: 1 | -1,
  { lowNormal, hiNormal }: Pick<Concept, 'lowNormal' | 'hiNormal'>,
) {
  const current = Number.parseInt(String(value), 10)
  const isEmpty = Number.isNaN(current)
  const from = isEmpty ? 0 : current
  const isAtEnd =
    step > 0 ? from >= (hiNormal ?? Number.POSITIVE_INFINITY) : from <= (lowNormal ?? Number.NEGATIVE_INFINITY)
  if (isAtEnd) return undefined
  return isEmpty ? (lowNormal ?? step) : current + step
}
