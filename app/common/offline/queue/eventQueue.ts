import type { Clock } from '../../page/clock'
import { ifUnlocked, whileLocked } from '../../util/locks'
import { asEdit, type PostHistory, type PushEvent, type PushQueue, type QueueItem } from './pushEvent'
import { QueueDatabase, type QueueRow, recordKey, recordOf } from './queueDatabase'

const PRIORITY = 1024
const TIME_TO_RUN = 10
/** Held by every save while it writes, so that nothing from the server is laid over a record between its reading and its writing. */
const SAVES = 'Zanvik saves'
const PUSH = 'Zanvik push'
const BETWEEN_TRIES = 20

type Tube = QueueItem['tube']
type ItemId = Pick<QueueItem, 'id'>

const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))

export class EventQueue implements PushQueue {
  private readonly database = new QueueDatabase()

  constructor(private readonly services: { clock: Clock }) {}

  getCount = () => this.countReady('event_queue')
  getErrorCount = () => this.countReady('error_queue')
  addToEventQueue = (event: PushEvent) => this.put(event)
  addToErrorQueue = (event: PushEvent) => this.put(event, { tube: 'error_queue' })
  consumeFromEventQueue = (after?: QueueItem) => this.consume('event_queue', after)
  consumeFromErrorQueue = (after?: QueueItem) => this.consume('error_queue', after)

  removeFromQueue({ id }: ItemId): Promise<QueueItem | undefined> {
    return this.change(async items => {
      const item = await items.get(id)
      await items.delete(id)
      return item
    })
  }

  releaseFromQueue({ id }: ItemId): Promise<unknown> {
    return this.change(async items => {
      if ((await items.get(id))?.state !== 'reserved') throw new Error(`Item ${id} of the push queue is not reserved`)
      return items.update(id, { state: 'ready', expire: undefined })
    })
  }

  async peekFromQueue(id: number): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.database.items.get(id)
  }

  /** One event is enough for a record, because what is sent is always the record as it stands: a later one that waits goes too. */
  moveToErrorQueue(item: QueueItem): Promise<QueueItem> {
    return this.change(async items => {
      const { data, sent, refusals } = (await items.get(item.id)) ?? item
      await items.delete(item.id)
      await items
        .where({ record: recordOf(data) })
        .and(other => other.state === 'ready')
        .delete()
      return this.put(data, { tube: 'error_queue', sent, refusals })
    })
  }

  remember({ id }: ItemId, history: PostHistory & { readonly data?: PushEvent }): Promise<unknown> {
    return this.database.items.update(id, { ...history })
  }

  saveAndQueue<T>(event: PushEvent, write: () => Promise<T>): Promise<T> {
    return whileLocked(SAVES, 'shared', async () => {
      const held = await this.hold(event)
      const written = await write().catch(async failure => {
        await Promise.allSettled([held.isNew ? this.removeFromQueue(held) : this.letGo(held)])
        throw failure
      })
      await this.letGo(held, event)
      return written
    })
  }

  async isUnsent(dbName: string, recordUuid: string): Promise<boolean> {
    return (await this.unsentAmong(dbName, [recordUuid])).size > 0
  }

  async unsentAmong(dbName: string, recordUuids: readonly string[]): Promise<ReadonlySet<string>> {
    const waiting = new Set(await this.database.items.orderBy('record').uniqueKeys())
    return new Set(recordUuids.filter(uuid => waiting.has(recordKey(dbName, uuid))))
  }

  /** Tries again and again instead of standing in line: saves that came later would have to wait behind it. */
  async betweenSaves<T>(work: () => Promise<T>): Promise<T> {
    let answer: { value: T } | undefined
    const attempt = async () => {
      answer = { value: await work() }
    }
    while (!(await ifUnlocked(SAVES, attempt))) await pause(BETWEEN_TRIES)
    return (answer as { value: T }).value
  }

  pushAlone<T>(work: () => Promise<T>): Promise<T> {
    return whileLocked(PUSH, 'exclusive', async () => {
      if (!(await ifUnlocked(SAVES, () => this.returnReserved(() => true)))) await this.returnReserved(this.isOverdue)
      return work()
    })
  }

  private change<T>(work: (items: QueueDatabase['items']) => Promise<T>): Promise<T> {
    return this.database.transaction('rw', this.database.items, () => work(this.database.items))
  }

  private async put(event: PushEvent, details: Partial<QueueRow> = {}): Promise<QueueRow> {
    const row = { tube: 'event_queue', state: 'ready', ...details, data: event, record: recordOf(event), priority: PRIORITY, ttr: TIME_TO_RUN } as const
    return { ...row, id: await this.database.items.add(row) }
  }

  private async countReady(tube: Tube): Promise<number> {
    await this.returnOverdue()
    return this.ready(tube).count()
  }

  private ready(tube: Tube, after?: QueueItem) {
    const from = [tube, 'ready', after?.priority ?? 0, after?.id ?? 0]
    return this.database.items.where('[tube+state+priority+id]').between(from, [tube, 'ready', Number.POSITIVE_INFINITY], false)
  }

  private async consume(tube: Tube, after?: QueueItem): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.change(async () => {
      const item = await this.ready(tube, after).first()
      return item && this.reserve(item)
    })
  }

  private async reserve(item: QueueRow): Promise<QueueRow> {
    const reserved = { state: 'reserved', expire: this.now() + item.ttr * 1000 } as const
    await this.database.items.update(item.id, reserved)
    return { ...item, ...reserved }
  }

  /** The event that still waits for this record, or a new one, reserved either way. */
  private hold(event: PushEvent): Promise<QueueRow & { isNew: boolean }> {
    return this.change(async items => {
      const all = await items.where('record').equals(recordOf(event)).toArray()
      const waiting = all.find(item => item.state === 'ready')
      if (waiting) return { ...(await this.reserve(waiting)), isNew: false }
      return { ...(await this.reserve(await this.put(all.length ? asEdit(event) : event))), isNew: true }
    })
  }

  /** A save that took longer than its time may find its item taken or sent by a push: then `event` is put again. */
  private letGo(held: QueueRow, event?: PushEvent): Promise<unknown> {
    return this.change(async items => {
      const item = await items.get(held.id)
      if (item?.state === 'reserved' && item.expire === held.expire) return items.update(held.id, { state: 'ready', expire: undefined })
      return item?.state === 'ready' || !event ? undefined : this.put(asEdit(event))
    })
  }

  private readonly isOverdue = (item: QueueRow) => (item.expire ?? 0) <= this.now()

  /** What was reserved for longer than its time is ready again, unless a push runs: that keeps an item for as long as its post is open. */
  private async returnOverdue(): Promise<void> {
    const reserved = await this.database.items.where({ state: 'reserved' }).toArray()
    if (reserved.some(this.isOverdue)) await ifUnlocked(PUSH, () => this.returnReserved(this.isOverdue))
  }

  private returnReserved(which: (item: QueueRow) => boolean): Promise<unknown> {
    return this.database.items.where({ state: 'reserved' }).filter(which).modify({ state: 'ready', expire: undefined })
  }

  private now(): number {
    return this.services.clock.now().getTime()
  }
}
