/*
 * Draws what `OfflineStatusService` has to tell as a notice, and nothing while `isBannerShown` is
 * false. `observer` renders it again when the `news` it has read changes, so it needs no state or
 * timer of its own.
 */
import { observer } from 'mobx-react-lite'
import type { OfflineService } from '../../offline/offlineService'
import { useServices } from '../../page/screen'
import { useTranslate } from '../../page/translation'
import { Notice } from '../../ui/Notice'
import type { OfflineStatusService } from './offlineStatusService'

interface Services {
  readonly offlineService: Pick<OfflineService, 'isOfflineApp'>
  readonly offlineStatusService: OfflineStatusService
}

/** Says when the server is out of reach, and when it is back. */
export const NetworkBanner = observer(() => {
  const { offlineService, offlineStatusService } = useServices<Services>()
  const translate = useTranslate()
  if (!offlineStatusService.isBannerShown) return null
  // `news` can't be null past the check above, so what is not 'down' is good news.
  const isDown = offlineStatusService.news === 'down'
  return (
    <Notice kind={isDown ? 'wait' : 'good'} role="status">
      {translate(isDown ? 'NETWORK_DOWN_KEY' : 'NETWORK_UP_KEY')}
      {isDown && offlineService.isOfflineApp() && ` ${translate('NETWORK_NOT_NEEDED_KEY')}`}
    </Notice>
  )
})
