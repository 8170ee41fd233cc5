/*
 * Marks each stored login location with whether its first synchronisation is complete on this
 * device, and makes a failure of a location that is not stored.
 */
import type { LoginLocation, ReferenceRow } from '../../records/metadata'
import { StoreFailure } from './core/storeFailure'

export interface DeviceEntries {
  getItem<T>(key: string): T | null
}

type SyncStatus = Readonly<Record<string, Readonly<Record<string, string | undefined>>>>

/** Tells of each login location whether the first synchronisation for it has been completed on this device. */
export function withSyncStatus<T>(
  row: ReferenceRow<T> | undefined,
  entries: DeviceEntries,
): ReferenceRow<T> | undefined {
  const data = row?.data as { readonly results?: readonly LoginLocation[] } | undefined
  if (row?.key !== 'LoginLocations' || !data?.results) return row
  const ofDatabases = Object.values(entries.getItem<SyncStatus>('initialSyncStatus') ?? {})
  // The first database with a status for the location decides. With { A: {}, B: { x: 'complete' }
  // } x is synced; a location that no database mentions is not.
  const isSynced = (uuid: string) => ofDatabases.map(locations => locations[uuid]).find(Boolean) === 'complete'
  return {
    ...row,
    data: { ...data, results: data.results.map(location => ({ ...location, isSynced: isSynced(location.uuid) })) } as T,
  }
}

export function storedLocation(uuid: string, location: LoginLocation | undefined): LoginLocation {
  if (!location) throw new StoreFailure('failed', `No login location ${uuid} is stored on this device`)
  return location
}
