import type { Pull } from './pullServices'

type ByDatabase<T> = Readonly<Record<string, T>>

/** What the key-value storage keeps for the database that a download fills. */
export const readOwnItem = <T>({ database, services }: Pull, key: string): T | undefined =>
  services.offlineService.getItem<ByDatabase<T>>(key)?.[database]

export function writeOwnItem<T>({ database, services: { offlineService } }: Pull, key: string, value: T): void {
  offlineService.setItem(key, { ...offlineService.getItem<ByDatabase<T>>(key), [database]: value })
}
