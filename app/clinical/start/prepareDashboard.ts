import { warmUpSearch } from '../../common/offline/store/warmUpStore'
import { afterFirstScreen } from '../../common/page/routing/afterFirstScreen'
import type { ClinicalServices } from '../clinicalServices'
import { bringCodeOf, DASHBOARD, SEARCH } from '../routing'
import { namesToAskFor } from '../settings/knownNames'

/** Milliseconds in which the list is filled. */
const LIST_FIRST = 100

/**
 * Brings the code and files of the dashboard while the person looks for a patient. What fails to come is asked for
 * again, and told of, when a patient is opened.
 */
export function prepareDashboard(services: ClinicalServices): void {
  const { router, settingNames, visitTabConfig } = services
  const bring = () => {
    warmUpSearch(services)
    const { path = [] } = router.stateRegistry.get(DASHBOARD).$$state?.() ?? {}
    void Promise.allSettled([
      ...path.map(({ self }) => bringCodeOf(self)),
      import('../consultation/consultationInitialization'),
      visitTabConfig.mandatorySections(),
    ])
  }
  afterFirstScreen(router, SEARCH, () => setTimeout(bring, LIST_FIRST))
  settingNames.tellUnknownLater(() => namesToAskFor(services))
}
