import type { StoreAnswer, StoreCall } from '../browser/storeWorker'
import { Databases } from '../core/databases'
import { carryOut, storeOperations } from '../core/operations'
import { METADATA } from '../core/schema/initializeOfflineSchema'
import { asStoreFailure } from '../core/storeFailure'
import type { Database } from '../localStore'
import { BrowserFiles } from './browserFiles'
import { rehearseSearch } from './rehearseSearch'
import { Turns } from './turns'

const files = new BrowserFiles()
const databases = new Databases(name => files.open(name))
const turns = new Turns({
  take: () => files.take(),
  leave: () => {
    databases.close()
    files.leave()
  },
})

async function open(name: string): Promise<Database> {
  await files.makeRoomFor(name)
  const operations = storeOperations(databases, name)
  const database = operations.initSchema(name)
  if (name !== METADATA) rehearseSearch(operations)
  return database
}

async function work({ operation, args, current }: StoreCall): Promise<unknown> {
  const values = JSON.parse(args)
  return operation === 'initSchema' ? open(values[0]) : carryOut(storeOperations(databases, current), operation, values)
}

async function answerTo(call: StoreCall): Promise<StoreAnswer> {
  try {
    return { id: call.id, answer: await turns.during(() => files.explainingFailures(() => work(call))) }
  } catch (reason) {
    const { code, message } = asStoreFailure(reason)
    return { id: call.id, failure: { code, message } }
  }
}

self.onmessage = async ({ data }: MessageEvent<StoreCall>) => self.postMessage(await answerTo(data))
