import type { OfflineService } from '../../offlineService'
import type { Database } from '../../store/localStore'

/** Whose items they are, and where they are kept. */
export interface OwnItems {
  readonly database: Database
  readonly services: { readonly offlineService: Pick<OfflineService, 'getItem' | 'setItem'> }
}

type ByDatabase<T> = Readonly<Record<string, T>>

/** What the key-value storage keeps for the database that a download fills. */
export const readOwnItem = <T>({ database, services }: OwnItems, key: string): T | undefined =>
  services.offlineService.getItem<ByDatabase<T>>(key)?.[database]

export function writeOwnItem<T>({ database, services: { offlineService } }: OwnItems, key: string, value: T): void {
  offlineService.setItem(key, { ...offlineService.getItem<ByDatabase<T>>(key), [database]: value })
}
