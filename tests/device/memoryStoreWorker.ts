import type { Answer, Operation, StoreWorker } from '../../app/common/offline/store/browser/storeWorker'
import { memoryDatabases } from '../../app/common/offline/store/core/memoryDatabases'
import { carryOut, storeOperations } from '../../app/common/offline/store/core/operations'

/**
 * Stands in for the worker of the browser app where there is none: the same core, in memory, with copies in and out.
 */
export async function memoryStoreWorker(): Promise<Pick<StoreWorker, 'call'>> {
  const databases = await memoryDatabases()
  return {
    call: async <K extends Operation>(operation: K, args: readonly unknown[], current: string | undefined) =>
      structuredClone(
        carryOut(storeOperations(databases, current), operation, JSON.parse(JSON.stringify(args))),
      ) as Answer<K>,
  }
}
