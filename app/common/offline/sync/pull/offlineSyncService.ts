import { allEnded } from '../../../util/allEnded'
import { whileLocked } from '../../../util/locks'
import { shareCall } from '../../../util/shareCall'
import { runCategory } from './categoryRun'
import { migrateCategories } from './migrateCategories'
import { knownTypes } from './objectReader'
import { loadPatientFiles } from './patientFiles'
import { readPostponed } from './postponed'
import type { KnownTypes } from './preparePatient'
import type { PullServices } from './pullServices'

const DOWNLOAD = 'Zanvik download'

/** Brings the records of the server to the device: for a new one from prepared files, later by what the event log tells. */
export class OfflineSyncService {
  constructor(private readonly services: PullServices) {}

  /** Two windows that download at once would move the markers past each other. */
  readonly sync = shareCall((isInitial: boolean): Promise<void> => whileLocked(DOWNLOAD, 'exclusive', () => this.run(isInitial)))

  private async run(isInitial: boolean): Promise<void> {
    await migrateCategories(this.services)
    const categories = this.services.offlineService.getItem<readonly string[]>('eventLogCategories')
    if (!categories) throw new Error('This device has not been told what to download')
    this.services.initSyncInfo.begin(categories)
    const types = await knownTypes(this.services)
    // First, because the event log may tell of newer states of the same records.
    const postponed = readPostponed(this.services, types)
    await Promise.allSettled([postponed])
    await allEnded([postponed, ...categories.map(category => this.runCategory(category, types, isInitial))])
  }

  private runCategory(category: string, types: KnownTypes, isInitial: boolean): Promise<void> {
    if (isInitial && category === 'patient') return loadPatientFiles(this.services, types)
    const filters = isInitial && category === 'encounter' ? this.services.offlineService.getItem<readonly string[]>('initSyncFilter') : null
    return runCategory(this.services, types, category, filters)
  }
}
