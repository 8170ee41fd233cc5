import { Databases } from '../core/databases'
import { storeOperations } from '../core/operations'
import { StoreFailure } from '../core/storeFailure'
import type { StoreAnswer, StoreCall } from '../storeWorker'
import { BrowserFiles } from './browserFiles'
import { Turns } from './turns'

const files = new BrowserFiles()
const databases = new Databases(name => files.open(name))
const operations = storeOperations(databases)
const turns = new Turns({
  take: () => files.take(),
  leave: () => {
    databases.close()
    files.leave()
  },
})

function carryOut({ id, operation, args }: StoreCall): StoreAnswer {
  try {
    const work = operations[operation] as (...args: readonly unknown[]) => unknown
    return { id, answer: work(...JSON.parse(args)) }
  } catch (failure) {
    return failed(id, failure)
  }
}

function failed(id: number, reason: unknown): StoreAnswer {
  const message = reason instanceof Error ? reason.message : String(reason)
  return { id, failure: { code: reason instanceof StoreFailure ? reason.code : 'failed', message } }
}

self.onmessage = ({ data: call }: MessageEvent<StoreCall>) => {
  const answer = turns.during(async () => {
    await files.makeRoom()
    return carryOut(call)
  })
  answer.catch(failure => failed(call.id, failure)).then(settled => self.postMessage(settled))
}
