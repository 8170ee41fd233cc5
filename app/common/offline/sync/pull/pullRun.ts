import { allEnded } from '../../../util/calls/allEnded'
import { storeOf } from '../../store/storeOf'
import { runCategory } from './categoryRun'
import { noteDownload } from './loadedFiles'
import { migrateCategories } from './migrateCategories'
import { loadPatientFiles } from './patientFiles'
import { readPostponed } from './postponed'
import type { IdentifierTypeRecord } from './preparePatient'
import type { Pull, PullServices } from './pullServices'
import { UnreadObjects } from './unreadObjects'

/** One walk through all categories of the event log. */
export class PullRun {
  constructor(private readonly services: PullServices) {}

  async start(isInitial: boolean): Promise<void> {
    await migrateCategories(this.services)
    const categories = this.services.offlineService.getItem<readonly string[]>('eventLogCategories')
    if (!categories) throw new Error('This device has not been told what to download')
    this.services.initSyncInfo.begin(categories)
    const pull = await this.begin(isInitial)
    const events = allEnded(categories.map(category => this.runCategory(pull, category)))
    // Afterwards, however they have ended: a later event may have cleared the way for a record that the store refused.
    const postponed = Promise.allSettled([events]).then(() => readPostponed(pull))
    await allEnded<unknown>([events, postponed])
    const missing = await postponed
    // One odd record must not keep a new device from being used. Its next synchronisation tells of it.
    if (missing.length && !isInitial) throw new Error(`Still missing on this device: ${missing.join(', ')}`)
  }

  private async begin(isInitial: boolean): Promise<Pull> {
    const store = storeOf(this.services)
    const attributes = await store.getAttributeTypes()
    const identifiers = await store.getReferenceData<readonly IdentifierTypeRecord[]>('IdentifierTypes')
    // Last, because the markers are read right after it. Those of another database would pass over changes of this one.
    const database = store.getCurrentDbName()
    if (!database) throw new Error('No patient database is open')
    return {
      services: this.services,
      database,
      isInitial,
      isFilled: noteDownload({ services: this.services, database }) || !isInitial,
      types: { attributes, identifiers: identifiers?.data ?? [] },
      unread: new UnreadObjects({ services: this.services, database }),
    }
  }

  private runCategory(pull: Pull, category: string): Promise<void> {
    return pull.isInitial && category === 'patient' ? loadPatientFiles(pull) : runCategory(pull, category)
  }
}
