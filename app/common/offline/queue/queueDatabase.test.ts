/*
 * Checks how the queue's database behaves when something goes wrong around it: a step that throws,
 * a deletion or upgrade from elsewhere, a browser that can't open it. Each test gets an empty
 * in-memory IndexedDB and fails single calls by mocking the prototypes.
 */
import { IDBFactory, IDBKeyRange, IDBObjectStore } from 'fake-indexeddb'
import { beforeEach, expect, it, vi } from 'vitest'
import { PUSH_QUEUE_DATABASE, QueueDatabase, type QueueRow } from './queueDatabase'

const row: Omit<QueueRow, 'id'> = {
  tube: 'event_queue',
  state: 'ready',
  priority: 1024,
  ttr: 10,
  record: 'OPD_db/a',
  data: { type: 'encounter', encounterUuid: 'a', dbName: 'OPD_db' },
}

let database: QueueDatabase

beforeEach(() => {
  Object.assign(globalThis, { indexedDB: new IDBFactory(), IDBKeyRange })
  database = new QueueDatabase()
})

it('changes nothing when a step fails halfway, and goes on after it', async () => {
  const { id } = await database.change(items => items.add(row))
  const move = () =>
    database.change(async items => {
      // Already done when add throws. Aborting the transaction brings the row back under its old
      // number.
      await items.delete(id)
      return items.add(row)
    })
  vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementationOnce(() => {
    throw new Error('not a record')
  })
  await expect(move()).rejects.toThrow('not a record')
  expect(await database.read(items => items.all())).toMatchObject([{ id }])
  // The number of a deleted row isn't given out again.
  expect(await move()).toMatchObject({ id: id + 1 })
})

it('stands in nobody’s way who deletes the database, and begins a new one', async () => {
  await database.change(items => items.add(row))
  await new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(PUSH_QUEUE_DATABASE)
    request.onsuccess = resolve
    // Blocked would mean that the open connection had not closed itself on the version change.
    request.onblocked = reject
  })
  expect(await database.read(items => items.count())).toBe(0)
})

it('goes on in an open page, and in one that opens, after a newer version of the app has changed the database', async () => {
  const { id } = await database.change(items => items.add(row))
  const newer = await new Promise<IDBDatabase>((resolve, reject) => {
    // Opening at version 10 now fails with a VersionError, upon which the queue opens whatever
    // version is there.
    const request = indexedDB.open(PUSH_QUEUE_DATABASE, 99)
    request.onupgradeneeded = () => request.transaction?.objectStore('items').createIndex('type', 'data.type')
    request.onsuccess = () => resolve(request.result)
    request.onblocked = reject
  })
  // The first page has lost its connection to the upgrade and must reopen; the second meets the
  // newer version at once.
  for (const page of [database, new QueueDatabase()]) await page.change(items => items.add(row))
  newer.close()
  expect(await database.read(items => items.all())).toMatchObject([{ id }, { id: id + 1 }, { id: id + 2 }])
})

it('asks again when the browser fails to open the database, but not for ever', async () => {
  const open = vi.spyOn(IDBFactory.prototype, 'open')
  const fail = () => {
    throw new DOMException('Internal error opening backing store', 'UnknownError')
  }
  // Fails once, so the second of three tries succeeds.
  open.mockImplementationOnce(fail)
  expect(await database.read(items => items.count())).toBe(0)
  open.mockImplementation(fail)
  // Needs a new object, since the first one has its connection and wouldn't call open again. The
  // third failure is passed on.
  await expect(new QueueDatabase().read(items => items.count())).rejects.toThrow('backing store')
})
