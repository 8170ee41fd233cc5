import type { RegistrationServices } from '../registrationServices'
import { isPrintFrame, printOwnScreen } from '../search/printPatientFrame'

/** Once, before the page's first screen opens. */
export function pageStart(services: RegistrationServices): void {
  const { $zanvikTranslate, initialization, messagingService, router, syncWatch } = services
  void initialization.findVisitLocation()
  if (isPrintFrame()) printOwnScreen(services)
  else syncWatch.keepSynchronised()
  router.transitionService.onStart({}, () => messagingService.hideMessages('error'))
  router.transitionService.onSuccess({}, change => {
    document.title = $zanvikTranslate.translate('REGISTRATION_TITLE_KEY')
    if (!change.dynamic()) window.scrollTo(0, 0)
  })
}
