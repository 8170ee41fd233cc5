import type { Constants } from '../../util/constants/constants'
import { platform } from '../../util/platform'
import type { StoreChoice } from './storeOf'
import type { StoreServices } from './storeServices'

interface Services extends Pick<StoreChoice, 'offlineDbService'> {
  readonly constants: Pick<Constants, 'vellicoMetaDataDb'>
}

/**
 * Lets the browser app's store start in its worker while the page is still getting ready. Whoever opens it later hears
 * of a failure.
 */
export function warmUpStore(services: Services): void {
  if (platform !== 'browser') return
  const { constants, offlineDbService } = services
  void Promise.allSettled([offlineDbService.initSchema(constants.vellicoMetaDataDb), askToKeepRecords()])
}

/** For pages that search, once their first screen stands. */
export function warmUpSearch(services: Pick<StoreServices, 'offlineSearchDbService'>): void {
  if (platform === 'browser') void services.offlineSearchDbService.rehearse()
}

/**
 * Unless asked, a browser clears a site's storage when the disk runs low, with all that is not sent yet.
 * It agrees once the app is installed or much used, so every page asks again.
 */
const askToKeepRecords = async () => navigator.storage.persist()
