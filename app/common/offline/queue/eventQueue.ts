import { ifUnlocked, whileLocked } from '../../util/calls/locks'
import { oneAtATime } from '../../util/calls/oneAtATime'
import { pause } from '../../util/calls/pause'
import type { Clock } from '../../util/dates/clock'
import { diagnosticLog } from '../../util/diagnosticLog'
import { SAVES } from '../saves'
import type { PostHistory, PushEvent, PushQueue, QueueItem } from './pushEvent'
import { QueueDatabase, type QueueItems, type QueueRow, recordKey, recordOf } from './queueDatabase'

const PRIORITY = 1024
/** In seconds. */
const TIME_TO_RUN = 10
const PUSH = 'Zanvik push'
const BETWEEN_TRIES = 20
const READY = { state: 'ready', expire: undefined } as const

type Tube = QueueItem['tube']
type ItemId = Pick<QueueItem, 'id'>

/** What has failed comes first, although it has got a new number on the error queue. */
const comesBefore = (one: QueueItem, other: QueueItem) =>
  one.tube === other.tube ? one.id < other.id : one.tube === 'error_queue'

const isSuccessor = (item: QueueItem, itemsOfRecord: readonly QueueItem[]) =>
  itemsOfRecord.some(other => comesBefore(other, item))

const rowOf = (event: PushEvent, details: Partial<QueueRow> = {}): Omit<QueueRow, 'id'> => ({
  tube: 'event_queue',
  state: 'ready',
  ...details,
  data: event,
  record: recordOf(event),
  priority: PRIORITY,
  ttr: TIME_TO_RUN,
})

export class EventQueue implements PushQueue {
  private readonly database = new QueueDatabase()

  constructor(private readonly services: { readonly clock: Clock }) {}

  getCount = () => this.countReady('event_queue')
  getErrorCount = () => this.countReady('error_queue')
  isEmpty = async () => (await this.database.read(items => items.count())) === 0
  addToEventQueue = (event: PushEvent) => this.database.change(items => items.add(rowOf(event)))
  addToErrorQueue = (event: PushEvent) =>
    this.database.change(items => items.add(rowOf(event, { tube: 'error_queue' })))
  consumeFromEventQueue = (after?: QueueItem) => this.consume('event_queue', after)
  consumeFromErrorQueue = (after?: QueueItem) => this.consume('error_queue', after)

  removeFromQueue({ id }: ItemId): Promise<QueueItem | undefined> {
    return this.database.change(async items => {
      const item = await items.get(id)
      await items.delete(id)
      return item
    })
  }

  releaseFromQueue({ id }: ItemId): Promise<unknown> {
    return this.database.change(async items => {
      const item = await items.get(id)
      if (item?.state !== 'reserved') throw new Error(`Item ${id} of the push queue is not reserved`)
      return items.put({ ...item, ...READY })
    })
  }

  async peekFromQueue(id: number): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.database.read(items => items.get(id))
  }

  peekBehind = (item: QueueItem) => this.database.read(items => items.firstReady(item.tube, item))

  moveToErrorQueue(item: QueueItem): Promise<QueueItem> {
    return this.database.change(async items => {
      const { data, posted, taken, met, refusal } = (await items.get(item.id)) ?? item
      await items.delete(item.id)
      return items.add(rowOf(data, { tube: 'error_queue', posted, taken, met, refusal }))
    })
  }

  async getRefused(): Promise<readonly QueueItem[]> {
    return (await this.database.read(items => items.all())).filter(
      ({ data, met, tube }) => data.type !== 'Error' && (tube === 'error_queue' || (met?.forbidden ?? 0) > 1),
    )
  }

  remember({ id }: ItemId, history: PostHistory): Promise<unknown> {
    return this.database.change(async items => {
      const item = await items.get(id)
      return item && items.put({ ...item, ...history, ...this.reservation() })
    })
  }

  saveAndQueue<T>(event: PushEvent, write: (wasUnsent: boolean) => Promise<T>): Promise<T> {
    return this.saveTogether(save => save(event, write))
  }

  saveTogether<T>(saves: (save: PushQueue['saveAndQueue']) => Promise<T>): Promise<T> {
    return whileLocked(SAVES, 'exclusive', () => saves((event, write) => this.save(event, write)))
  }

  async isUnsent(dbName: string, recordUuid: string): Promise<boolean> {
    return (await this.database.read(items => items.of(recordKey(dbName, recordUuid)))).length > 0
  }

  async unsentAmong(dbName: string, recordUuids: readonly string[]): Promise<ReadonlySet<string>> {
    const waiting = await this.database.read(items => items.records())
    return new Set(recordUuids.filter(uuid => waiting.has(recordKey(dbName, uuid))))
  }

  betweenSaves<T>(work: () => Promise<T>): Promise<T> {
    return this.inLine(() => this.onceNobodySaves(work)) as Promise<T>
  }

  /** Of several downloads in this page each gets its turn: whoever has just stored something would be first again. */
  private readonly inLine = oneAtATime((work: () => Promise<unknown>) => work())

  /** Tries again and again instead of standing in line: saves that came later would have to wait behind it. */
  private async onceNobodySaves<T>(work: () => Promise<T>): Promise<T> {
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
    const left = await this.betweenSaves(() => this.database.read(items => items.reserved()))
    if (left.length === 0) return
    const timeLeft = Math.max(0, ...left.map(({ posted, expire = 0 }) => (posted ? expire - this.now() : 0)))
    // A clock that was set back would make it any length.
    await pause(Math.min(timeLeft, TIME_TO_RUN * 1000))
    await this.betweenSaves(() => this.putBack(() => true))
  }

  /**
   * An item that is reserved for longer than its time is ready again, unless a push or a save may still be at work on
   * it.
   */
  private async returnOverdue(): Promise<void> {
    const isOverdue = ({ expire = 0 }: QueueRow) => expire <= this.now()
    const reserved = await this.database.read(items => items.reserved())
    if (reserved.some(isOverdue)) await ifUnlocked(PUSH, () => ifUnlocked(SAVES, () => this.putBack(isOverdue)))
  }

  private putBack(isMeant: (item: QueueRow) => boolean): Promise<void> {
    return this.database.change(async items => {
      for (const item of await items.reserved()) if (isMeant(item)) await items.put({ ...item, ...READY })
    })
  }

  private async countReady(tube: Tube): Promise<number> {
    await this.returnOverdue()
    return this.database.read(items => items.countReady(tube))
  }

  private async consume(tube: Tube, after?: QueueItem): Promise<QueueItem | undefined> {
    await this.returnOverdue()
    return this.database.change(async items => {
      let item = await items.firstReady(tube, after)
      while (item && isSuccessor(item, await items.of(item.record))) item = await items.firstReady(tube, item)
      return item && this.reserve(items, item)
    })
  }

  private async reserve(items: QueueItems, item: QueueRow): Promise<QueueRow> {
    const reserved = { ...item, ...this.reservation() }
    await items.put(reserved)
    return reserved
  }

  private async save<T>(event: PushEvent, write: (wasUnsent: boolean) => Promise<T>): Promise<T> {
    const { held, isNew, wasUnsent } = await this.hold(event)
    const written = await write(wasUnsent).catch(async failure => {
      // The caller must hear why the write failed. An item that stays reserved comes back by itself.
      await Promise.allSettled([isNew ? this.removeFromQueue(held) : this.releaseFromQueue(held)])
      throw failure
    })
    // Record and event are both safe now. Told of a failure, a clerk would register the patient a second time.
    await this.letGo(held).catch(failure => diagnosticLog('An event stays reserved until its time is over', failure))
    return written
  }

  /**
   * The event that still waits for this record, or a new one, reserved either way: one that is on its way is another post's.
   */
  private hold(event: PushEvent): Promise<{ held: QueueRow; isNew: boolean; wasUnsent: boolean }> {
    return this.database.change(async items => {
      const earlier = await items.of(recordOf(event))
      const waiting = earlier.findLast(({ state }) => state === 'ready')
      const held = waiting ? await this.reserve(items, waiting) : await items.add(rowOf(event, this.reservation()))
      return { held, isNew: !waiting, wasUnsent: earlier.length > 0 }
    })
  }

  /**
   * Windows without locks in common don't know of each other's saves: a slow one may find its item taken or sent, and
   * puts it again.
   */
  private letGo(held: QueueRow): Promise<unknown> {
    return this.database.change(async items => {
      const item = await items.get(held.id)
      if (item?.state === 'ready') return undefined
      return item && item.expire === held.expire ? items.put({ ...item, ...READY }) : items.add(rowOf(held.data))
    })
  }

  private reservation() {
    return { state: 'reserved', expire: this.now() + TIME_TO_RUN * 1000 } as const
  }

  private now(): number {
    return this.services.clock.now().getTime()
  }
}
