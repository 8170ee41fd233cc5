/*
 * Holds the jobs of a page and starts or stops them in the Android and Chrome apps; elsewhere both
 * calls do nothing.
 */
import type { OfflineService } from '../../offlineService'
import type { ScheduledJob } from './scheduledJob'
import type { SyncConfiguration } from './syncConfiguration'

interface Services {
  readonly offlineService: Pick<OfflineService, 'isAndroidApp' | 'isChromeApp'>
  readonly scheduledSync: (configuration?: SyncConfiguration) => ScheduledJob
}

/** The synchronisation jobs of this page. */
export class SchedulerService {
  readonly jobs: ScheduledJob[] = []

  constructor(private readonly services: Services) {}

  /** Starts a job as configured, or the periodic one. */
  sync(configuration?: SyncConfiguration): void {
    // The job arrives with its timer already running.
    if (this.keepsRecords) this.jobs.push(this.services.scheduledSync(configuration))
  }

  stopSync(): void {
    // Stopped jobs stay in the list, so its length does not tell whether one is running.
    if (this.keepsRecords) for (const job of this.jobs) job.stop()
  }

  private get keepsRecords(): boolean {
    const { offlineService } = this.services
    return offlineService.isAndroidApp() || offlineService.isChromeApp()
  }
}
