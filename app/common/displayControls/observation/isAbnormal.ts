import type { ObservationRecord } from '../../records/encounter'

const isBound = (bound: unknown): bound is number => typeof bound === 'number'

/**
 * Whether a value is marked as abnormal. Where a concept has no such mark, its normal range decides: beside marked values
 * an unmarked one reads as normal. The forms of the form library each decide for themselves.
 */
export function isAbnormal(observation: ObservationRecord): boolean {
  const { abnormal, interpretation, formFieldPath, value, concept } = observation
  if (abnormal === true || interpretation === 'ABNORMAL') return true
  if (typeof abnormal === 'boolean' || formFieldPath || typeof value !== 'number') return false
  const low = observation.lowNormal ?? concept.lowNormal
  const high = observation.hiNormal ?? concept.hiNormal
  return (isBound(low) && value < low) || (isBound(high) && value > high)
}
