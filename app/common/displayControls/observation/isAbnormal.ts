import type { ObservationRecord } from '../../records/encounter'
import { saysAbnormal } from '../../ui/abnormal'

/** Whoever recorded a value decides whether it is abnormal for this patient; its normal range stands beside it. */
export const isAbnormal = ({ abnormal, interpretation }: ObservationRecord): boolean =>
  abnormal === true || saysAbnormal(interpretation)
