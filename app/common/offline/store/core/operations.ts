import type { PatientSearchAnswer, PatientSearchParameters } from '../../../records/patientSearch'
import type { LocalStore } from '../localStore'
import type { Databases } from './databases'
import { metaDataOperations } from './metaDataOperations'
import { patientOperations } from './patientOperations'

type OfThePage = 'getDbNames' | 'getCurrentDbName' | 'createEncounter'

/** What the store does on every platform: the operations of `LocalStore`, at once, with records that are JSON copies. */
export type StoreOperations = {
  readonly [K in Exclude<keyof LocalStore, OfThePage>]: (...args: Parameters<LocalStore[K]>) => Awaited<ReturnType<LocalStore[K]>>
} & {
  readonly search: (parameters: PatientSearchParameters) => PatientSearchAnswer
}

export function storeOperations(databases: Databases, now: () => Date = () => new Date()): StoreOperations {
  const operations: StoreOperations = {
    initSchema: name => {
      databases.named(name)
      return name
    },
    init: name => databases.use(name),
    writeGroup: (writes, database) =>
      databases.together(database, () => {
        for (const { operation, args } of writes) (operations[operation] as (...args: readonly unknown[]) => unknown)(...args)
      }),
    ...patientOperations(databases, now),
    ...metaDataOperations(databases, now),
  }
  return operations
}
