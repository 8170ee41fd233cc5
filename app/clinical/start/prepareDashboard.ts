import type { ClinicalServices } from '../clinicalServices'
import { bringCodeOf, DASHBOARD, SEARCH } from '../routing'

/** Milliseconds in which the list is painted and filled. */
const LIST_FIRST = 300

/**
 * Brings the code and files of the dashboard while the person looks for a patient. What fails to come is asked for
 * again, and told of, when a patient is opened.
 */
export function prepareDashboard({ router, visitTabConfig }: ClinicalServices): void {
  const bring = () => {
    const { path = [] } = router.stateRegistry.get(DASHBOARD).$$state?.() ?? {}
    void Promise.allSettled([
      ...path.map(({ self }) => bringCodeOf(self)),
      import('../consultation/consultationInitialization'),
      visitTabConfig.mandatorySections(),
    ])
  }
  router.transitionService.onSuccess({ to: SEARCH }, () => void setTimeout(bring, LIST_FIRST), { invokeLimit: 1 })
}
