/*
 * Keeps, under a single storage key, how the first download went for each pair of database and
 * location. Every question and every change reads the entry afresh, so several instances can work
 * on it without holding stale copies.
 */
import type { Constants } from '../util/constants/constants'

type Status = 'complete' | 'notComplete'
/**
 * Database name, then location uuid: { 'Ward 7_db': { 'ward-7': 'complete' } }.
 */
type Statuses = Readonly<Record<string, Readonly<Record<string, Status>> | undefined>>

const KEY = 'initialSyncStatus'

interface Services {
  readonly constants: Pick<Constants, 'defaultVellicoDb'>
  readonly offlineService: { getItem<T>(key: string): T | null; setItem(key: string, value: unknown): void }
}

/** Whether the first download has succeeded, for one patient database and one login location. */
export class InitialSyncStatus {
  constructor(
    private readonly services: Services,
    private readonly dbName: string,
    private readonly locationUuid: string | undefined,
  ) {
    // Recording the old text replaces it with the nested form, so this happens once. Without a
    // location record() does nothing, and the text stays for a later login.
    const stored = services.offlineService.getItem<Statuses | Status>(KEY)
    // Earlier versions had one database and kept its status alone.
    if (typeof stored === 'string' && dbName === services.constants.defaultVellicoDb) this.record(stored)
  }

  get isComplete(): boolean {
    return this.locationUuid !== undefined && this.stored[this.dbName]?.[this.locationUuid] === 'complete'
  }

  record(status: Status): void {
    const { dbName, locationUuid, stored } = this
    if (!locationUuid) return
    // Both levels are spread, or recording one location would wipe the others of that database,
    // and the other databases.
    this.services.offlineService.setItem(KEY, { ...stored, [dbName]: { ...stored[dbName], [locationUuid]: status } })
  }

  private get stored(): Statuses {
    const stored = this.services.offlineService.getItem<Statuses | Status>(KEY)
    return stored && typeof stored === 'object' ? stored : {}
  }
}
