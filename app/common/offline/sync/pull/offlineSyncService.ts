import type { PullServices } from './pullServices'

/**
 * Brings the records of the server to the device: for a new one from prepared files, later by what the event log tells.
 */
export class OfflineSyncService {
  constructor(private readonly services: PullServices) {}

  /**
   * No push runs meanwhile. A change that was sent between the reading of a record and its storing would no longer
   * count as unsent, and the server's older copy would replace it.
   */
  async sync(isInitial: boolean): Promise<void> {
    const { PullRun } = await import('./pullRun')
    return this.services.eventQueue.pushAlone(() => new PullRun(this.services).start(isInitial))
  }
}
