import { model } from '../../../page/model'
import type { PageEvents } from '../../../page/pageEvents'
import type { SchedulerStage } from '../../../records/sync'
import type { Constants } from '../../../util/constants/constants'
import type { Clock } from '../../../util/dates/clock'
import type { OutcomeSource } from '../syncOutcome'
import type { SchedulerService } from './schedulerService'
import { periodicFromLastRun } from './syncConfiguration'

interface Services extends OutcomeSource {
  readonly clock: Clock
  readonly constants: Pick<Constants, 'syncButtonConfiguration'>
  readonly pageEvents: PageEvents
  readonly schedulerService: SchedulerService
}

/**
 * Whether a synchronisation runs, for all screens of a page. It also renews the periodic job when a run asks for that.
 */
export class SyncWatch {
  /** Unset until the first stage of a synchronisation is heard of. */
  isSyncing: boolean | undefined = undefined
  /** The button was pressed, and its run has not begun yet. */
  private isStarting = false

  constructor(private readonly services: Services) {
    model(this, { services: false })
    services.pageEvents.on('schedulerStage', (stage, restart) => this.hear(stage, restart))
  }

  get isBusy(): boolean {
    return this.isStarting || this.isSyncing === true
  }

  /** Starts the periodic job, unless the page has one. */
  keepSynchronised(): void {
    const { schedulerService } = this.services
    if (!schedulerService.jobs.some(job => job.isRunning)) schedulerService.sync(periodicFromLastRun(this.services))
  }

  /** One run, beside the periodic ones. */
  sync(): void {
    this.isStarting = true
    this.services.schedulerService.sync(this.services.constants.syncButtonConfiguration)
  }

  private hear(stage: SchedulerStage, restart?: boolean): void {
    this.isStarting = false
    // A run that asks for a new job may still be storing what has arrived: it tells of its end once more.
    this.isSyncing = stage !== null || restart === true
    if (!restart) return
    this.services.schedulerService.stopSync()
    this.services.schedulerService.sync()
  }
}
