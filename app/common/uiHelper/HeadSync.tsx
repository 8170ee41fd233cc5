import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { SyncWatch } from '../offline/sync/job/syncWatch'
import type { MessagingService } from '../page/messages/messages'
import type { PageEvents } from '../page/pageEvents'
import { useServices } from '../page/screen'
import type { SyncResult } from '../records/sync'
import { SyncButton } from './SyncButton'

interface Services {
  readonly messagingService: Pick<MessagingService, 'showMessage'>
  readonly pageEvents: PageEvents
  readonly syncWatch: SyncWatch
}

/** Being out of reach of the server is nobody's fault. */
const tell = ({ messagingService }: Services, result: SyncResult | undefined) => {
  if (result === 'offline') messagingService.showMessage('caution', 'SYNC_WITHOUT_SERVER_KEY')
  if (result === 'failed' || result === 'full') messagingService.showMessage('error', 'SYNC_INCOMPLETE_KEY')
}

/** Starts a synchronisation from the head of a page that doesn't show how it stands, and says when it has failed. */
export const HeadSync = observer(({ children }: { children: ReactNode }) => {
  const services = useServices<Services>()
  const { pageEvents, syncWatch } = services
  const sync = () => {
    const stopListening = pageEvents.on('syncEnded', ({ result }) => {
      stopListening()
      tell(services, result)
      if (result !== 'offline') pageEvents.emit('event:synchronised')
    })
    syncWatch.sync()
  }
  return (
    <SyncButton kind="quiet" isBusy={syncWatch.isBusy} onClick={sync}>
      {children}
    </SyncButton>
  )
})
