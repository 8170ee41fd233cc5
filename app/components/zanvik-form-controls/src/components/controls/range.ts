import { asTyped } from '../../../../../common/ui/numbers/typedNumbers'

type Bound = number | null | undefined

/** What is usual, as it stands beside a number. A bound of 0 says nothing. */
export function getRange(lowNormal: Bound, hiNormal: Bound): string {
  if (lowNormal && hiNormal) return `(${asTyped(lowNormal)} - ${asTyped(hiNormal)})`
  if (lowNormal) return `(> ${asTyped(lowNormal)})`
  return hiNormal ? `(< ${asTyped(hiNormal)})` : ''
}
