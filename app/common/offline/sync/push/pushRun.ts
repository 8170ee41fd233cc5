import { failureStatus, HttpFailure, NO_ANSWER } from '../../../page/http/http'
import type { SyncResult } from '../../../records/sync'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { QueueItem } from '../../queue/pushEvent'
import { isRefusal } from '../../store/core/storeFailure'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { resultOf, worstOf } from '../syncOutcome'
import { DeletedAtServer } from './deletedAtServer'
import { EncounterSender } from './encounterSender'
import type { PushServices } from './pushServices'
import { sendErrorLog } from './sendErrorLog'
import { sendPatient } from './sendPatient'

/** On a network that hangs the run has waited long enough by then. */
const SHORT_PATIENCE = 10_000

const isErrorLog = ({ data }: QueueItem) => data.type === 'Error'

/** One walk through both queues, first through what failed before. Each item is met once, however it ends. */
export class PushRun {
  private result: SyncResult = 'succeeded'
  private isStopped = false
  private failsSingleEvents = false
  private takesNoLogs = false
  private readonly databases = new Map<string, Database>()
  private readonly encounters: EncounterSender

  constructor(private readonly services: PushServices) {
    this.encounters = new EncounterSender(services)
  }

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

  private async process(item: QueueItem): Promise<unknown> {
    if (this.takesNoLogs && isErrorLog(item)) return this.services.eventQueue.releaseFromQueue(item)
    try {
      const database = await this.open(item.data.dbName)
      // Without an answer she is asked for in her turn.
      this.askAhead(item).catch(() => undefined)
      const isSent = await this.send(item, database)
      // Only its own database can tell that a record is gone for good.
      if (!isSent && !database) throw new Error(`This device knows no database ${item.data.dbName}`)
      await this.services.eventQueue.removeFromQueue(item)
    } catch (failure) {
      const isIgnored = failureStatus(failure) === NO_ANSWER && (await this.serverAnswers())
      await this.putBack(item, failure, isIgnored)
      if (this.isStopped || !isErrorLog(item))
        this.result = worstOf(this.result, isIgnored ? 'failed' : resultOf(failure))
    }
  }

  /** On a slow connection a run would take twice as long if each encounter waited for the question about its patient. */
  private async askAhead(item: QueueItem): Promise<void> {
    const next = (await this.services.eventQueue.peekBehind(item))?.data
    const database = next && this.databases.get(next.dbName)
    if (next?.type === 'encounter' && database) await this.encounters.askAhead(next, database)
  }

  /** Sends the record that an item names, as it is stored now. Answers false when there is no such record. */
  private send(item: QueueItem, database: Database | undefined): Promise<boolean> {
    const event = item.data
    if (event.type === 'encounter') return this.encounters.send(item, event, database)
    return event.type === 'Error'
      ? sendErrorLog(this.services, event, database)
      : sendPatient(this.services, item, event, database)
  }

  /**
   * The event's own database; nothing, which stands for the current one, when this device has none of that name. An
   * event from a tablet names the database by the shell's key, which may be another text than its name.
   */
  private async open(nameOrKey: string): Promise<Database | undefined> {
    const store = storeOf(this.services)
    const known = [this.services.constants.vellicoMetaDataDb, ...(store.getDbNames() ?? [])]
    for (const name of known.includes(nameOrKey) ? [nameOrKey] : known) {
      if (this.databases.has(nameOrKey)) break
      const database = await store.initSchema(name)
      this.databases.set(name, database).set(database, database)
    }
    return this.databases.get(nameOrKey)
  }

  /** Decides when an item that could not be sent is tried again, and whether the others are still sent now. */
  private async putBack(item: QueueItem, failure: unknown, isIgnored: boolean): Promise<unknown> {
    const { constants, eventQueue, loggingService } = this.services
    if (isRefusal(failure) && !isErrorLog(item)) {
      const { url } = { url: constants.zanvikEncounterUrl, ...item.data }
      await loggingService.logSyncError(url, null, failure.message, item.data)
      return this.setAside(item)
    }
    if (!(failure instanceof HttpFailure)) {
      diagnosticLog('A record could not be sent', failure)
      return eventQueue.releaseFromQueue(item)
    }
    const { status, url, data, message, sent } = failure
    // Of what is dropped on the way the log only names the record, or it would be dropped too.
    const [answer, payload] = isIgnored ? [message, item.data] : [data, sent]
    const isLogged =
      (isIgnored || status >= 400) &&
      !isErrorLog(item) &&
      (await loggingService.logSyncError(url, status, answer, payload))
    // What was recorded about her waits for somebody to see to it; her own data, once logged, are of no more use.
    const isOver = failure instanceof DeletedAtServer && isLogged && item.data.type !== 'encounter'
    if (isOver) return eventQueue.removeFromQueue(item)
    if (isIgnored || status === 403 || status === 404) return this.putBackOnce(item, isIgnored)
    this.isStopped = status < 400 || status === 401
    return this.isStopped ? eventQueue.releaseFromQueue(item) : this.setAside(item)
  }

  private setAside(item: QueueItem): Promise<unknown> {
    const { eventQueue } = this.services
    return item.tube === 'error_queue' ? eventQueue.releaseFromQueue(item) : eventQueue.moveToErrorQueue(item)
  }

  /**
   * What is refused, or dropped on the way as by a proxy a large photo, can be all events or this one alone. The second
   * time it is taken to be this one, so that it holds up no others. Nor does any that follows in this run: there may be
   * many that the present user has no right to send. An error log never does; a server without such a log isn't offered the
   * others of this run.
   */
  private async putBackOnce(item: QueueItem, isIgnored: boolean): Promise<unknown> {
    const reason = isIgnored ? 'silences' : 'refusals'
    const times = (item[reason] ?? 0) + 1
    if (isErrorLog(item)) this.takesNoLogs ||= !isIgnored
    else {
      this.failsSingleEvents ||= times > 1
      this.isStopped = !this.failsSingleEvents
    }
    await this.services.eventQueue.remember(item, { [reason]: times })
    return this.services.eventQueue.releaseFromQueue(item)
  }

  /** Whether there is a connection, asked with the smallest request that the server has. */
  private serverAnswers(): Promise<boolean> {
    const { constants, http } = this.services
    return http.get(`${constants.RESTWS_V1}/session`, { fresh: true, patience: SHORT_PATIENCE }).then(
      () => true,
      failure => failureStatus(failure) !== NO_ANSWER,
    )
  }
}
