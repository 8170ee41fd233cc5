import { HttpFailure } from '../../../page/http'
import type { SyncResult } from '../../../records/sync'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { PushEvent, QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { resultOf, worstOf } from '../syncOutcome'
import { forgetPosts, mayBeStored, renumberPosts } from './patientPosts'
import type { PushServices, Send } from './pushServices'
import { sendEncounter } from './sendEncounter'
import { sendErrorLog } from './sendErrorLog'
import { sendPatient } from './sendPatient'

const senders = { encounter: sendEncounter, Error: sendErrorLog, patient: sendPatient }
const senderOf = ({ type }: PushEvent) => senders[type ?? 'patient'] as Send<PushEvent>
const isErrorLog = ({ data }: QueueItem) => data.type === 'Error'

/** One walk through both queues, first through what failed before. Each item is met once, however it ends. */
export class PushRun {
  private result: SyncResult = 'succeeded'
  private isStopped = false

  constructor(private readonly services: PushServices) {}

  async start(): Promise<SyncResult> {
    const { eventQueue } = this.services
    try {
      await eventQueue.pushAlone(async () => {
        await this.drain(after => eventQueue.consumeFromErrorQueue(after))
        await this.drain(after => eventQueue.consumeFromEventQueue(after))
      })
      return this.result
    } catch (failure) {
      diagnosticLog('The push ended early', failure)
      return 'failed'
    }
  }

  private async drain(next: (after?: QueueItem) => Promise<QueueItem | undefined>): Promise<void> {
    let item: QueueItem | undefined
    while (!this.isStopped) {
      item = await next(item)
      if (!item) return
      await this.process(item)
    }
  }

  private async process(item: QueueItem): Promise<void> {
    try {
      const database = await this.open(item.data.dbName)
      const isFound = await senderOf(item.data)(this.services, item, item.data, database)
      // Without its own database nobody can tell whether the record is gone for good.
      if (!isFound && !database) return await this.release(item)
      await this.services.eventQueue.removeFromQueue(item)
      forgetPosts(this.services, item.id)
    } catch (failure) {
      if (!isErrorLog(item)) this.result = worstOf(this.result, resultOf(failure))
      if (failure instanceof HttpFailure) return this.putBack(item, failure)
      diagnosticLog('A record could not be sent', failure)
      await this.release(item)
    }
  }

  /** The event's own database; nothing, which stands for the current one, when this device has none of that name. */
  private async open(name: string): Promise<Database | undefined> {
    const store = storeOf(this.services)
    const known = [...(store.getDbNames() ?? []), this.services.constants.vellicoMetaDataDb]
    return known.includes(name) ? store.initSchema(name) : undefined
  }

  /** Decides when an event whose post failed is sent again, and whether the others are still sent now. */
  private async putBack(item: QueueItem, failure: HttpFailure): Promise<void> {
    const { eventQueue, loggingService } = this.services
    const { status, url, data, sent } = failure
    if (status >= 400 && !isErrorLog(item)) await loggingService.logSyncError(url, status, data, sent)
    if (!mayBeStored(failure)) forgetPosts(this.services, item.id)
    if (status === 403 || status === 404) return this.putBackUnknown(item)
    this.isStopped = status < 400 || status === 401
    if (this.isStopped || item.tube === 'error_queue') return this.release(item)
    const moved = await eventQueue.moveToErrorQueue(item)
    renumberPosts(this.services, item.id, moved.id)
  }

  /** Such an answer can concern all events or this one alone. The second time it is taken to be this one, so that it holds up no others. */
  private async putBackUnknown(item: QueueItem): Promise<void> {
    const refusals = (item.refusals ?? 0) + 1
    this.isStopped = refusals < 2 && !isErrorLog(item)
    await this.services.eventQueue.remember(item, { refusals })
    await this.release(item)
  }

  private async release(item: QueueItem): Promise<void> {
    const { eventQueue } = this.services
    if ((await eventQueue.peekFromQueue(item.id))?.state === 'reserved') await eventQueue.releaseFromQueue(item)
  }
}
