import { pause } from '../../util/calls/pause'
import { diagnosticLog } from '../../util/diagnosticLog'
import type { PushEvent, QueueItem } from './pushEvent'

export const PUSH_QUEUE_DATABASE = 'Zanvik_push_queue'
/**
 * That of the databases on devices in use: a new one needs a step that leads from it, and that only adds, for an earlier
 * version of the app may come after it.
 */
const VERSION = 10
const PASSING_DATABASE = 'Zanvik_passing'
const ITEMS = 'items'
const ORDER = '[tube+state+priority+id]'
const TRIES = 3
/** Beginning a new log takes some hundredths of a second. */
const PATIENCE = 1000

export interface QueueRow extends QueueItem {
  /** Database and identifier of the record that the event is about. */
  readonly record: string
}

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

/** The items of the queue within one transaction. Lists are in the order of the items' numbers. */
export class QueueItems {
  isChanged = false

  constructor(private readonly store: IDBObjectStore) {}

  all = (): Promise<QueueRow[]> => answerOf(this.store.getAll())
  count = (): Promise<number> => answerOf(this.store.count())
  get = (id: number): Promise<QueueRow | undefined> => answerOf(this.store.get(id))
  of = (record: string): Promise<QueueRow[]> => answerOf(this.store.index('record').getAll(record))
  reserved = (): Promise<QueueRow[]> => answerOf(this.store.index('state').getAll('reserved'))
  countReady = (tube: QueueItem['tube']): Promise<number> => answerOf(this.order.count(this.ready(tube)))
  /** The oldest one, or the oldest behind another. */
  firstReady = (tube: QueueItem['tube'], after?: QueueItem): Promise<QueueRow | undefined> =>
    answerOf(this.order.get(this.ready(tube, after)))

  delete = (id: number): Promise<unknown> => this.changed(this.store.delete(id))
  put = (row: QueueRow): Promise<unknown> => this.changed(this.store.put(row))

  async add(row: Omit<QueueRow, 'id'>): Promise<QueueRow> {
    return { ...row, id: Number(await this.changed(this.store.add(row))) }
  }

  /** Of all items, without reading them. */
  async records(): Promise<ReadonlySet<string>> {
    const records = new Set<string>()
    const request = this.store.index('record').openKeyCursor(null, 'nextunique')
    for (let cursor = await answerOf(request); cursor; cursor = await answerOf(request)) {
      records.add(String(cursor.key))
      cursor.continue()
    }
    return records
  }

  private changed<T>(request: IDBRequest<T>): Promise<T> {
    this.isChanged = true
    return answerOf(request)
  }

  private get order(): IDBIndex {
    return this.store.index(ORDER)
  }

  private ready(tube: QueueItem['tube'], after?: QueueItem): IDBKeyRange {
    const from = [tube, 'ready', after?.priority ?? 0, after?.id ?? 0]
    return IDBKeyRange.bound(from, [tube, 'ready', Number.POSITIVE_INFINITY], true)
  }
}

async function open(databases: IDBFactory): Promise<IDBDatabase> {
  const database = await openAs(databases, VERSION).catch(failure => {
    if (failure?.name !== 'VersionError') throw failure
    // A newer app was here: another window has it, or the hospital has put this version back.
    return openAs(databases)
  })
  // Else nobody could delete it.
  database.onversionchange = () => database.close()
  return database
}

function openAs(databases: IDBFactory, version?: number): Promise<IDBDatabase> {
  const request = databases.open(PUSH_QUEUE_DATABASE, version)
  request.onupgradeneeded = () => {
    const items = request.result.createObjectStore(ITEMS, { keyPath: 'id', autoIncrement: true })
    items.createIndex(ORDER, ['tube', 'state', 'priority', 'id'])
    items.createIndex('state', 'state')
    items.createIndex('record', 'record')
  }
  return answerOf(request)
}

/**
 * When a battery dies or a disk is full in the middle of a write, the browser's log ends with half an entry. Chromium
 * writes on behind it, takes the log for damaged at the next start, and deletes every database of the app. Whenever it
 * has deleted one, it begins a new log.
 */
async function beginNewLog(databases: IDBFactory): Promise<void> {
  const database = await answerOf(databases.open(PASSING_DATABASE))
  database.close()
  await answerOf(databases.deleteDatabase(PASSING_DATABASE))
}

export class QueueDatabase {
  private readonly databases = indexedDB
  private opened?: Promise<IDBDatabase>
  private newLog?: Promise<void>

  read = <T>(work: (items: QueueItems) => Promise<T>): Promise<T> => this.run('readonly', work)

  /**
   * What `work` changes is on the disk in the end, or nothing is. It must await nothing but the items: the browser ends
   * a transaction that is asked for nothing.
   */
  change = <T>(work: (items: QueueItems) => Promise<T>): Promise<T> => this.run('readwrite', work)

  private async run<T>(mode: IDBTransactionMode, work: (items: QueueItems) => Promise<T>): Promise<T> {
    const transaction = await this.begin(mode)
    const end = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
    })
    const items = new QueueItems(transaction.objectStore(ITEMS))
    const result = work(items).catch(failure => {
      // Unless the browser has done so, which is then the failure.
      if (!transaction.error) transaction.abort()
      throw failure
    })
    const [answer] = await Promise.all([result, end])
    if (items.isChanged) await this.afterChange()
    return answer
  }

  /**
   * Not before the first change: on a full disk, trying it would end all reading too. Nothing is told as saved before the
   * new log has begun, or the browser could be closed in between. But another window that is frozen may hold it up.
   */
  private afterChange(): Promise<void> {
    const failed = (failure: unknown) => diagnosticLog('The log of the databases goes on as it is', failure)
    this.newLog ??= Promise.race([beginNewLog(this.databases).catch(failed), pause(PATIENCE)])
    return this.newLog
  }

  /** Browsers now and then fail to open a database, or close one by themselves, and do better when asked again. */
  private async begin(mode: IDBTransactionMode, tries = TRIES): Promise<IDBTransaction> {
    try {
      this.opened ??= open(this.databases)
      return (await this.opened).transaction(ITEMS, mode, { durability: 'strict' })
    } catch (failure) {
      this.opened = undefined
      this.newLog = undefined
      if (tries === 1) throw failure
      return this.begin(mode, tries - 1)
    }
  }
}

export const recordKey = (dbName: string, uuid: string): string => `${dbName}/${uuid}`

export function recordOf(event: PushEvent): string {
  if (event.type === 'encounter') return recordKey(event.dbName, event.encounterUuid)
  return recordKey(event.dbName, event.type === 'Error' ? event.uuid : event.patientUuid)
}
