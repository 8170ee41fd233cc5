import type { PushQueue } from '../../common/offline/queue/pushEvent'
import type { SyncResult } from '../../common/records/sync'
import type { Constants } from '../../common/util/constants/constants'

interface Services {
  readonly constants: Pick<Constants, 'syncStatusMessages'>
  readonly eventQueue: Pick<PushQueue, 'getErrorCount' | 'isEmpty'>
}

export const IN_PROGRESS = 'Sync in Progress...'

/**
 * What to say of synchronisation while none runs. The last run has no result when there was none, or its page was
 * closed on the way.
 */
export async function syncStatus(
  { constants, eventQueue }: Services,
  lastResult: SyncResult | undefined,
): Promise<string> {
  const { syncFailed, syncPending, syncSuccess } = constants.syncStatusMessages
  if (lastResult === 'failed' || (await eventQueue.getErrorCount()) > 0) return syncFailed
  if (!lastResult || !(await eventQueue.isEmpty())) return syncPending
  return lastResult === 'succeeded' ? syncSuccess : syncFailed
}
