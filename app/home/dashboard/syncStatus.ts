import type { PushQueue } from '../../common/offline/queue/pushEvent'
import { readSyncOutcome } from '../../common/offline/sync/syncOutcome'
import type { Constants } from '../../common/util/constants'

interface Services {
  readonly constants: Pick<Constants, 'syncStatusMessages'>
  readonly eventQueue: Pick<PushQueue, 'getCount' | 'getErrorCount'>
  readonly offlineService: { getItem<T>(key: string): T | null }
}

export const IN_PROGRESS = 'Sync in Progress...'

/** What to say of synchronisation while none runs: something refused, something unsent, and then how the last run went. */
export async function syncStatus({ constants, eventQueue, offlineService }: Services): Promise<string> {
  const { syncFailed, syncPending, syncSuccess } = constants.syncStatusMessages
  if ((await eventQueue.getErrorCount()) > 0) return syncFailed
  if ((await eventQueue.getCount()) > 0) return syncPending
  const last = readSyncOutcome(offlineService)
  if (!last || last.result === 'succeeded') return syncSuccess
  // Without a connection, or with its page closed on the way, it is still to be done.
  return last.result === 'failed' ? syncFailed : syncPending
}
