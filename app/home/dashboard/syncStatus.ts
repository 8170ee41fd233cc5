import type { SessionService } from '../../common/auth/sessionService'
import type { PushQueue } from '../../common/offline/queue/pushEvent'
import type { AppUpdateService } from '../../common/offline/sync/job/appUpdateService'
import type { SyncResult } from '../../common/records/sync'
import type { Constants } from '../../common/util/constants/constants'

interface Services {
  readonly appUpdateService: Pick<AppUpdateService, 'isUpdateRequired'>
  readonly constants: Pick<Constants, 'syncStatusMessages'>
  readonly eventQueue: Pick<PushQueue, 'getErrorCount' | 'isEmpty'>
  readonly sessionService: Pick<SessionService, 'lacksServerSession'>
}

export interface SyncStatus {
  readonly text: string
  /** Of a sentence for a day like any other, on which work goes on: no cause for alarm. */
  readonly explanationKey?: string
}

export const IN_PROGRESS: SyncStatus = { text: 'Sync in Progress...' }
/** Another try would end as the last one did. */
const UPDATE_REQUIRED: SyncStatus = { text: 'App requires an update', explanationKey: 'SYNC_NEEDS_UPDATE_KEY' }
const NO_ROOM_LEFT: SyncStatus = {
  text: 'Sync Failed, this device has no room left. Remove other apps or files, then press Sync',
}

/**
 * What to say of synchronisation while none runs. The last run has no result when there was none, or its page was
 * closed on the way.
 */
export async function syncStatus(services: Services, lastResult: SyncResult | undefined): Promise<SyncStatus> {
  if (lastResult === 'failed' && services.appUpdateService.isUpdateRequired()) return UPDATE_REQUIRED
  if (lastResult === 'full') return NO_ROOM_LEFT
  return { text: await textOf(services, lastResult), explanationKey: await explanationOf(services, lastResult) }
}

async function explanationOf({ eventQueue, sessionService }: Services, lastResult: SyncResult | undefined) {
  if (lastResult === 'loggedOut') return 'LOGIN_NEEDED_AT_SERVER_KEY'
  if (sessionService.lacksServerSession && !(await eventQueue.isEmpty())) return 'SYNC_AFTER_LOGIN_KEY'
  return lastResult === 'offline' ? 'SYNC_WITHOUT_SERVER_KEY' : undefined
}

async function textOf({ constants, eventQueue }: Services, lastResult: SyncResult | undefined): Promise<string> {
  const { syncFailed, syncPending, syncSuccess } = constants.syncStatusMessages
  if (lastResult === 'failed' || (await eventQueue.getErrorCount()) > 0) return syncFailed
  if (!lastResult || lastResult === 'loggedOut' || !(await eventQueue.isEmpty())) return syncPending
  return lastResult === 'succeeded' ? syncSuccess : syncFailed
}
