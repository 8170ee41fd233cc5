import { ifUnlocked, whileLocked } from '../../util/calls/locks'
import { pause } from '../../util/calls/pause'
import type { Clock } from '../../util/dates/clock'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { PostHistory, PushEvent, PushQueue, QueueItem } from './pushEvent'
import { QueueDatabase, type QueueRow, recordKey, recordOf } from './queueDatabase'

const PRIORITY = 1024
/** In seconds. */
const TIME_TO_RUN = 10
/**
 * Held by every save while it writes, so that nothing from the server is laid over a record between its reading and its
 * writing.
 */
const SAVES = 'Zanvik saves'
const PUSH = 'Zanvik push'
const BETWEEN_TRIES = 20
const READY = { state: 'ready', expire: undefined } as const

type Tube = QueueItem['tube']
type ItemId = Pick<QueueItem, 'id'>

/** What has failed comes first, although it has got a new number on the error queue. */
const comesBefore = (one: QueueItem, other: QueueItem) =>
  one.tube === other.tube ? one.id < other.id : one.tube === 'error_queue'

export class EventQueue implements PushQueue {
  private readonly database = new QueueDatabase()
  private readonly items = this.database.items

  constructor(private readonly services: { readonly clock: Clock }) {}

  getCount = () => this.countReady('event_queue')
  getErrorCount = () => this.countReady('error_queue')
  isEmpty = async () => (await this.items.count()) === 0
  addToEventQueue = (event: PushEvent) => this.put(event)
  addToErrorQueue = (event: PushEvent) => this.put(event, { tube: 'error_queue' })
  consumeFromEventQueue = (after?: QueueItem) => this.consume('event_queue', after)
  consumeFromErrorQueue = (after?: QueueItem) => this.consume('error_queue', after)

  removeFromQueue({ id }: ItemId): Promise<QueueItem | undefined> {
    return this.inOneStep(async () => {
      const item = await this.items.get(id)
      await this.items.delete(id)
      return item
    })
  }

  releaseFromQueue({ id }: ItemId): Promise<unknown> {
    return this.inOneStep(async () => {
      if ((await this.items.get(id))?.state !== 'reserved')
        throw new Error(`Item ${id} of the push queue is not reserved`)
      return this.items.update(id, READY)
    })
  }

  async peekFromQueue(id: number): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.items.get(id)
  }

  moveToErrorQueue(item: QueueItem): Promise<QueueItem> {
    return this.inOneStep(async () => {
      const { data, posted, settled, refusals, silences } = (await this.removeFromQueue(item)) ?? item
      return this.put(data, { tube: 'error_queue', posted, settled, refusals, silences })
    })
  }

  async getRefused(dbName: string): Promise<readonly PushEvent[]> {
    const refused = await this.items.filter(item => item.tube === 'error_queue' || (item.refusals ?? 0) > 1).toArray()
    return refused.map(({ data }) => data).filter(event => event.type !== 'Error' && event.dbName === dbName)
  }

  remember({ id }: ItemId, history: PostHistory): Promise<unknown> {
    return this.items.update(id, { ...history, ...this.reservation() })
  }

  saveAndQueue<T>(event: PushEvent, write: () => Promise<T>): Promise<T> {
    return whileLocked(SAVES, 'shared', async () => {
      const { held, isNew } = await this.hold(event)
      const written = await write().catch(async failure => {
        // The caller must hear why the write failed. An item that stays reserved comes back by itself.
        await Promise.allSettled([isNew ? this.removeFromQueue(held) : this.releaseFromQueue(held)])
        throw failure
      })
      // Record and event are both safe now. Told of a failure, a clerk would register the patient a second time.
      await this.letGo(held).catch(failure => diagnosticLog('An event stays reserved until its time is over', failure))
      return written
    })
  }

  async isUnsent(dbName: string, recordUuid: string): Promise<boolean> {
    return (await this.itemsOf(recordKey(dbName, recordUuid))).length > 0
  }

  async unsentAmong(dbName: string, recordUuids: readonly string[]): Promise<ReadonlySet<string>> {
    const waiting = new Set(await this.items.orderBy('record').keys())
    return new Set(recordUuids.filter(uuid => waiting.has(recordKey(dbName, uuid))))
  }

  /** Tries again and again instead of standing in line: saves that came later would have to wait behind it. */
  async betweenSaves<T>(work: () => Promise<T>): Promise<T> {
    for (;;) {
      const done = await ifUnlocked(SAVES, work)
      if (done) return done.answer
      await pause(BETWEEN_TRIES)
    }
  }

  pushAlone<T>(work: () => Promise<T>): Promise<T> {
    return whileLocked(PUSH, 'exclusive', async () => {
      await this.awaitLeftBehind()
      return work()
    })
  }

  /**
   * The server may still be at work on the post of a page that was closed. A new post must not overtake it, so it gets
   * its time to run.
   */
  private async awaitLeftBehind(): Promise<void> {
    const left = await this.betweenSaves(() => this.reserved().toArray())
    if (left.length === 0) return
    const timeLeft = Math.max(0, ...left.map(({ posted, expire = 0 }) => (posted ? expire - this.now() : 0)))
    // A clock that was set back would make it any length.
    await pause(Math.min(timeLeft, TIME_TO_RUN * 1000))
    await this.betweenSaves(() => this.reserved().modify(READY))
  }

  /**
   * An item that is reserved for longer than its time is ready again, unless a push or a save may still be at work on
   * it.
   */
  private async returnOverdue(): Promise<void> {
    const overdue = () => this.reserved().filter(({ expire = 0 }) => expire <= this.now())
    if (await overdue().first()) await ifUnlocked(PUSH, () => ifUnlocked(SAVES, () => overdue().modify(READY)))
  }

  private async put(event: PushEvent, details: Partial<QueueRow> = {}): Promise<QueueRow> {
    const row = {
      tube: 'event_queue',
      state: 'ready',
      ...details,
      data: event,
      record: recordOf(event),
      priority: PRIORITY,
      ttr: TIME_TO_RUN,
    } as const
    return { ...row, id: await this.items.add(row) }
  }

  private async countReady(tube: Tube): Promise<number> {
    await this.returnOverdue()
    return this.ready(tube).count()
  }

  private async consume(tube: Tube, after?: QueueItem): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.inOneStep(async () => {
      let item = await this.ready(tube, after).first()
      while (item && (await this.isSuccessor(item))) item = await this.ready(tube, item).first()
      return item && this.reserve(item)
    })
  }

  private async isSuccessor(item: QueueRow): Promise<boolean> {
    return (await this.itemsOf(item.record)).some(other => comesBefore(other, item))
  }

  private async reserve(item: QueueRow): Promise<QueueRow> {
    const reservation = this.reservation()
    await this.items.update(item.id, reservation)
    return { ...item, ...reservation }
  }

  /**
   * The event that still waits for this record, or a new one, reserved either way. One that is on its way gets a
   * successor.
   */
  private hold(event: PushEvent): Promise<{ held: QueueRow; isNew: boolean }> {
    return this.inOneStep(async () => {
      const waiting = (await this.itemsOf(recordOf(event))).findLast(({ state }) => state === 'ready')
      const held = waiting ? await this.reserve(waiting) : await this.put(event, this.reservation())
      return { held, isNew: !waiting }
    })
  }

  /**
   * Windows without locks in common don't know of each other's saves: a slow one may find its item taken or sent, and
   * puts it again.
   */
  private letGo(held: QueueRow): Promise<unknown> {
    return this.inOneStep(async () => {
      const item = await this.items.get(held.id)
      if (item?.state === 'ready') return undefined
      return item && item.expire === held.expire ? this.items.update(held.id, READY) : this.put(held.data)
    })
  }

  private ready(tube: Tube, after?: QueueItem) {
    const from = [tube, 'ready', after?.priority ?? 0, after?.id ?? 0]
    return this.items.where('[tube+state+priority+id]').between(from, [tube, 'ready', Number.POSITIVE_INFINITY], false)
  }

  private itemsOf(record: string): Promise<QueueRow[]> {
    return this.items.where({ record }).toArray()
  }

  private reserved() {
    return this.items.where({ state: 'reserved' })
  }

  private reservation() {
    return { state: 'reserved', expire: this.now() + TIME_TO_RUN * 1000 } as const
  }

  private inOneStep<T>(work: () => Promise<T>): Promise<T> {
    return this.database.transaction('rw', this.items, work)
  }

  private now(): number {
    return this.services.clock.now().getTime()
  }
}
