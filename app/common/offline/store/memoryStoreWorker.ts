import { memoryDatabases } from './core/memoryDatabases'
import { storeOperations } from './core/operations'
import type { StoreWorker } from './storeWorker'

/** Stands in for the worker of the browser app where there is none: the same core, in memory, with copies in and out. */
export async function memoryStoreWorker(now?: () => Date): Promise<Pick<StoreWorker, 'call'>> {
  const store = storeOperations(await memoryDatabases(), now)
  return {
    call: async (operation, args) => {
      const work = store[operation] as (...args: readonly unknown[]) => never
      return structuredClone(work(...JSON.parse(JSON.stringify(args))))
    },
  }
}
