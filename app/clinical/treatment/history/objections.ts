import type { DrugOrderViewModel as Line } from '../../../common/domain/orders/drugs/drugOrderViewModel'
import type { TreatmentTab } from '../treatmentTab'

export type Change = 'refill' | 'revise' | 'stop'

/** Others have ended or changed the drug, so that the server refuses the order until somebody has settled it. */
export const isRefused = ({ savedOrder }: Line): boolean => Boolean(savedOrder?.isRefused)

const ENDED = 'MEDICATION_HAS_ENDED_KEY'

/** What stands in the way of each change. Of several objections the first is told. */
const OBJECTIONS: Readonly<Record<Change, (order: Line, tab: TreatmentTab) => string | false | undefined>> = {
  refill: (order, tab) =>
    (order.isMarkedForDiscontinue && 'MEDICATION_TO_BE_STOPPED_KEY') ||
    // What is listed only to be settled is not taken any more.
    (isRefused(order) && !order.isActive() && ENDED) ||
    (order.isDrugRetired && 'MEDICATION_DRUG_RETIRED_KEY') ||
    (!order.effectiveStopDate && 'MEDICATION_WITHOUT_END_KEY') ||
    (tab.plan.isFollowed(order) && 'MEDICATION_IS_FOLLOWED_KEY'),
  revise: (order, tab) =>
    (order.isMarkedForDiscontinue && 'MEDICATION_TO_BE_STOPPED_KEY') ||
    (!order.isActive() && ENDED) ||
    (tab.waitsForPush(order) && 'MEDICATION_WAITS_FOR_PUSH_KEY'),
  stop: order =>
    (order.isBeingEdited && 'MEDICATION_BEING_EDITED_KEY') || (!order.isActive() && !isRefused(order) && ENDED),
}

/** The key of the sentence that says why a saved order can't be changed so. */
export const objectionTo = (change: Change, order: Line, tab: TreatmentTab): string | undefined =>
  OBJECTIONS[change](order, tab) || undefined
