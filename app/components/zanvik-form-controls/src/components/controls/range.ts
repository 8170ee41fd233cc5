import { asTyped } from '../../../../../common/ui/numbers/typedNumbers'
import { limitOf } from '../../helpers/limits'

type Bound = number | string | null | undefined

/** What is usual, as it stands beside a number. A bound of 0 says nothing. */
export function getRange(lowNormal: Bound, hiNormal: Bound): string {
  const [low, high] = [limitOf(lowNormal), limitOf(hiNormal)]
  if (low && high) return `(${asTyped(low)} - ${asTyped(high)})`
  if (low) return `(> ${asTyped(low)})`
  return high ? `(< ${asTyped(high)})` : ''
}
