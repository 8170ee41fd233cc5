import type { Constants } from '../../util/constants'
import { platform } from '../../util/platform'
import type { StoreChoice } from './storeOf'

interface Services extends Pick<StoreChoice, 'offlineDbService'> {
  readonly constants: Pick<Constants, 'vellicoMetaDataDb'>
}

/** Lets the browser app's store start in its worker while the page is still getting ready. Whoever opens it later hears of a failure. */
export function warmUpStore({ constants, offlineDbService }: Services): void {
  if (platform === 'browser') void Promise.allSettled([offlineDbService.initSchema(constants.vellicoMetaDataDb)])
}
