export interface AccessionConfig {
  readonly initialAccessionCount?: number
  readonly latestAccessionCount?: number
}

/**
 * Of accessions in the order of their dates the first and the last ones that are asked for, each once; all without a
 * count.
 */
export function chosenAccessions<T>(
  accessions: readonly T[],
  { initialAccessionCount = 0, latestAccessionCount = 0 }: AccessionConfig,
): readonly T[] {
  if (!initialAccessionCount && !latestAccessionCount) return accessions
  return accessions.filter(
    (_, place) => place < initialAccessionCount || place >= accessions.length - latestAccessionCount,
  )
}
