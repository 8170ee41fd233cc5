import { Databases } from '../core/databases'
import { carryOut, storeOperations } from '../core/operations'
import { asStoreFailure } from '../core/storeFailure'
import type { StoreAnswer, StoreCall } from '../storeWorker'
import { BrowserFiles } from './browserFiles'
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

const work = ({ operation, args, current }: StoreCall) =>
  files.explainingFailures(async () => {
    const values = JSON.parse(args)
    if (operation === 'initSchema') await files.makeRoomFor(values[0])
    return carryOut(storeOperations(databases, current), operation, values)
  })

async function answerTo(call: StoreCall): Promise<StoreAnswer> {
  try {
    return { id: call.id, answer: await turns.during(() => work(call)) }
  } catch (reason) {
    const { code, message } = asStoreFailure(reason)
    return { id: call.id, failure: { code, message } }
  }
}

self.onmessage = async ({ data }: MessageEvent<StoreCall>) => self.postMessage(await answerTo(data))
