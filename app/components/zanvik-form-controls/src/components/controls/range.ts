type Bound = number | null | undefined

/** What is usual, as it stands beside a number. A bound of 0 says nothing. */
export function getRange(lowNormal: Bound, hiNormal: Bound): string {
  if (lowNormal && hiNormal) return `(${lowNormal} - ${hiNormal})`
  if (lowNormal) return `(> ${lowNormal})`
  return hiNormal ? `(< ${hiNormal})` : ''
}
