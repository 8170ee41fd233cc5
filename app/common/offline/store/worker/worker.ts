/*
 * Answers the page's calls to the store, which arrive in lists. Each call waits until the files
 * are here, works inside `explainingFailures`, and comes back under its own `id` with an answer or
 * a failure, so one that fails doesn't take the rest of its list with it.
 */
import type { StoreAnswer, StoreCall } from '../browser/storeWorker'
import { Databases } from '../core/databases'
import { carryOut, storeOperations } from '../core/operations'
import { asStoreFailure } from '../core/storeFailure'
import type { Database } from '../localStore'
import { answerTogether } from './answerTogether'
import { BrowserFiles } from './browserFiles'
import { Turns } from './turns'

const files = new BrowserFiles()
const databases = new Databases(name => files.open(name))
const turns = new Turns({
  take: () => files.take(),
  // The databases must close first: the pool refuses to pause while one of its files is open.
  leave: () => {
    databases.close()
    files.leave()
  },
})

async function open(name: string): Promise<Database> {
  await files.makeRoomFor(name)
  return storeOperations(databases, name).initSchema(name)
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

files.prepare()
self.onmessage = ({ data }: MessageEvent<readonly StoreCall[]>) =>
  answerTogether(data, answerTo, answers => self.postMessage(answers))
