import { PUSH_QUEUE_DATABASE } from '../../common/offline/queue/queueDatabase'
import { model } from '../../common/page/model'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import { OpenElsewhere, PWAUtils } from '../../common/util/pwaUtils'
import type { HomeServices } from '../homeServices'

/** When the launcher has asked in this tab. It is good for one attempt: the address alone removes nothing. */
export const UNINSTALL_CONFIRMED = 'uninstallConfirmed'
/** Milliseconds for the page to load. Who left before it stood may have worked on since. */
const GOOD_FOR = 60_000

type Services = Pick<
  HomeServices,
  | '$zanvikTranslate'
  | 'clock'
  | 'constants'
  | 'navigation'
  | 'offlineService'
  | 'pageStorage'
  | 'router'
  | 'sessionService'
>

/** Removes the browser app and all it keeps on this device. The page stays here until it is closed. */
export class UninstalledController {
  step: 'removing' | 'refused' | 'failed' | 'removed' = 'removing'
  private hasBegun = false
  private readonly databases: readonly string[]

  constructor(private readonly services: Services) {
    const { constants, offlineService } = services
    this.databases = [
      PUSH_QUEUE_DATABASE,
      constants.vellicoMetaDataDb,
      ...(offlineService.getItem<string[]>('dbNames') ?? []),
    ]
    model(this, { services: false, databases: false })
  }

  start(): void {
    const { clock, navigation, pageStorage, router } = this.services
    const since = clock.now().getTime() - Number(pageStorage.getItem(UNINSTALL_CONFIRMED))
    pageStorage.removeItem(UNINSTALL_CONFIRMED)
    if (!(since >= 0 && since < GOOD_FOR)) {
      void navigation.go('dashboard', {}, { replace: true })
      return
    }
    router.transitionService.onBefore({ from: 'uninstalled' }, () => false)
    void this.remove()
  }

  /** Work may have gone on in the other window since the removal was confirmed. */
  async tryAgain(): Promise<void> {
    if (window.confirm(this.services.$zanvikTranslate.translate('DELETE_CONFIRMATION'))) await this.remove()
  }

  /** Only while nothing has been removed. The page is loaded afresh, because this one lets nobody leave. */
  cancel(): void {
    this.services.navigation.openPage('#/dashboard', { replace: true })
  }

  private async remove(): Promise<void> {
    this.step = 'removing'
    try {
      await this.services.sessionService.endServerSession()
      await PWAUtils.uninstall(this.databases)
      this.step = 'removed'
    } catch (failure) {
      this.step = failure instanceof OpenElsewhere && !this.hasBegun ? 'refused' : 'failed'
      this.hasBegun = this.step === 'failed'
      // Not into the error log, which would bring its database back.
      diagnosticLog('The app could not be removed', failure)
    }
  }
}
