import { failureStatus, HttpFailure, NO_ANSWER } from '../../../page/http/http'
import { refusalInWords } from '../../../page/http/httpErrors'
import type { SyncResult } from '../../../records/sync'
import { diagnosticLog } from '../../../util/diagnosticLog'
import type { QueueItem } from '../../queue/pushEvent'
import type { Database } from '../../store/localStore'
import { storeOf } from '../../store/storeOf'
import { resultOf, worstOf } from '../syncOutcome'
import { CONSEQUENCES, isErrorLog, type Reason, reasonOf } from './consequences'
import { DeletedAtServer } from './deletedAtServer'
import { EncounterSender } from './encounterSender'
import type { PushServices } from './pushServices'
import { sendErrorLog } from './sendErrorLog'
import { sendPatient } from './sendPatient'

/** On a network that hangs the run has waited long enough by then. */
const SHORT_PATIENCE = 10_000
/** Of what the server says of a record, a person reads a sentence or two. */
const LONGEST_REFUSAL = 300

const shortened = (text: string) => (text.length > LONGEST_REFUSAL ? `${text.slice(0, LONGEST_REFUSAL)}…` : text)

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
      return resultOf(failure)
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
      const reason = await reasonOf(failure, item, () => this.serverAnswers())
      if (reason === 'waits' || reason === 'full') diagnosticLog('A record could not be sent', failure)
      await this.putBack(item, failure, reason)
      if (this.isStopped || !isErrorLog(item)) this.result = worstOf(this.result, CONSEQUENCES[reason].result)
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
   * The event's own database; nothing, which means the current one, when this device has none of that name. An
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
  private async putBack(item: QueueItem, failure: unknown, reason: Reason): Promise<unknown> {
    const { eventQueue } = this.services
    const { isLogged, record, run } = CONSEQUENCES[reason]
    const isKept = isLogged && !isErrorLog(item) && (await this.log(item, failure, reason))
    if (failure instanceof HttpFailure) await this.rememberRefusal(item, failure)
    this.isStopped = run === 'ends' || (run === 'endsOnce' && (await this.concernsAll(item, reason)))
    // Nobody would learn of what neither the queue nor the log has.
    if (record === 'isGivenUp' && isKept) return eventQueue.removeFromQueue(item)
    const isBehind = record === 'stays' || item.tube === 'error_queue'
    return isBehind ? eventQueue.releaseFromQueue(item) : eventQueue.moveToErrorQueue(item)
  }

  /** The row of the error log is gone as soon as the server has it. The record may wait for much longer. */
  private async rememberRefusal(item: QueueItem, failure: HttpFailure): Promise<void> {
    const { constants, eventQueue } = this.services
    const said = failure instanceof DeletedAtServer ? String(failure.data) : refusalInWords(failure, constants)
    const refusal = said && shortened(said)
    if (refusal && refusal !== item.refusal) await eventQueue.remember(item, { refusal })
  }

  /** Of what is dropped on the way the log only names the record, or it would be dropped too. */
  private log({ data: event }: QueueItem, failure: unknown, reason: Reason): Promise<boolean> {
    const { constants, loggingService } = this.services
    const named = { url: constants.zanvikEncounterUrl, ...event, status: null }
    const { status, url } = failure instanceof HttpFailure ? failure : named
    return failure instanceof HttpFailure && reason !== 'dropped'
      ? loggingService.logSyncError(url, status, failure.data, failure.sent)
      : loggingService.logSyncError(url, status, (failure as Error).message, event)
  }

  /**
   * The first time this can be all events, the second time it is taken to be this one. Nor does any that follows in this
   * run hold up the others then: there may be many that the present user has no right to send. An error log never does; a
   * server without such a log isn't offered the others of this run.
   */
  private async concernsAll(item: QueueItem, reason: Reason): Promise<boolean> {
    const times = (item.met?.[reason] ?? 0) + 1
    await this.services.eventQueue.remember(item, { met: { ...item.met, [reason]: times } })
    if (isErrorLog(item)) this.takesNoLogs ||= reason === 'forbidden'
    else this.failsSingleEvents ||= times > 1
    return !isErrorLog(item) && !this.failsSingleEvents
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
