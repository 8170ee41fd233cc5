import { guardAddresses } from '../../common/appFramework/access/guardAddresses'
import { warmUpSearch } from '../../common/offline/store/warmUpStore'
import { afterFirstScreen } from '../../common/page/routing/afterFirstScreen'
import { BEFORE_LOADING } from '../../common/page/screen'
import type { RegistrationServices } from '../registrationServices'
import { isPrintFrame, printOwnScreen } from '../search/printPatientFrame'

/** Once, before the page's first screen opens. */
export function pageStart(services: RegistrationServices): void {
  const {
    $zanvikTranslate,
    commonNames,
    initialization,
    knownConcepts,
    messagingService,
    router,
    settingNames,
    syncWatch,
  } = services
  void initialization.findVisitLocation()
  if (isPrintFrame()) printOwnScreen(services)
  else syncWatch.keepSynchronised()
  guardAddresses(services, { routeOf: ({ url }) => /^#?(\/.*)/.exec(url ?? '')?.[1] })
  // What is said while the page starts, or while the next screen loads, is not about the screen that is left.
  router.transitionService.onStart(
    { from: state => Boolean(state?.name) },
    () => messagingService.hideMessages('error'),
    BEFORE_LOADING,
  )
  settingNames.tellUnknownLater(async () => ({ ...commonNames.known, ...knownConcepts.names }))
  // The search doesn't wait for what only patients need, and the first form then finds it loaded.
  afterFirstScreen(router, 'search', () =>
    initialization.complete().then(
      () => {
        warmUpSearch(services)
        window.requestIdleCallback?.(() => initialization.loadAhead())
      },
      // Opened anew, the search tells why it can't be used.
      () => router.stateService.reload(),
    ),
  )
  router.transitionService.onSuccess({}, change => {
    document.title = $zanvikTranslate.translate('REGISTRATION_TITLE_KEY')
    if (!change.dynamic()) window.scrollTo(0, 0)
  })
}
