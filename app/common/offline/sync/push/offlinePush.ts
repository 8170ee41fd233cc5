import type { SyncResult } from '../../../records/sync'
import { shareCall } from '../../../util/calls/shareCall'
import type { PushServices } from './pushServices'

/**
 * Sends everything that waits, and answers whether the server has it all now: an error log that it won't take doesn't
 * count. Fails only where its own code doesn't come, as in a page that was reloaded past the service worker.
 */
export const offlinePush = (services: PushServices) =>
  shareCall(async (): Promise<SyncResult> => {
    const { PushRun } = await import('./pushRun')
    return new PushRun(services).start()
  })
