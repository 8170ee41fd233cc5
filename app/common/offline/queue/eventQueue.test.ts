/*
 * Runs the push queue against an in-memory IndexedDB that is made anew before each test, so item
 * numbers begin at 1 and nothing is left from the test before. Several queues over that one
 * database stand for several pages. Time is a number of milliseconds that the tests move by hand,
 * so a reservation of ten seconds runs out without any waiting. Where a test must look into the
 * middle of a save or a push, it hands in a write whose end it decides.
 */
import { IDBFactory, IDBKeyRange, IDBObjectStore } from 'fake-indexeddb'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { EventQueue } from './eventQueue'
import type { PushEvent } from './pushEvent'

const encounter = (encounterUuid: string, dbName = 'OPD_db'): PushEvent => ({
  type: 'encounter',
  encounterUuid,
  dbName,
})
const newPatient: PushEvent = { url: 'https://h/patientprofile/', patientUuid: 'asha', dbName: 'OPD_db' }
/**
 * Same record as the new patient, since the record key is built from database and patientUuid and
 * leaves out the url.
 */
const editedPatient: PushEvent = { ...newPatient, url: 'https://h/patientprofile/asha' }

let time: number
/** A queue as a newly opened page has it. */
const openPage = () => new EventQueue({ clock: { now: () => new Date(time) } })
let queue: EventQueue

beforeEach(() => {
  time = 1_000_000
  // Must come before the queue is made: its database takes the global indexedDB on construction.
  Object.assign(globalThis, { indexedDB: new IDBFactory(), IDBKeyRange })
  queue = openPage()
})

/** A write that ends when the test says so. */
function slowWrite() {
  const write = {
    begun: Promise.resolve(),
    finish: () => undefined as void,
    fail: () => undefined as void,
    run: () => Promise.resolve(),
  }
  // The real finish and fail exist only once run has been called. A test therefore awaits begun
  // first; an earlier finish would do nothing and the write would never end.
  write.begun = new Promise(begun => {
    write.run = () =>
      new Promise((resolve, reject) => {
        write.finish = resolve
        write.fail = () => reject(new Error('disk full'))
        begun()
      })
  })
  return write
}

describe('tubes', () => {
  it('hands items out oldest first, each to one taker, and again after a release', async () => {
    expect([await queue.getCount(), await queue.getErrorCount()]).toEqual([0, 0])
    const first = await queue.addToEventQueue(encounter('a'))
    const second = await queue.addToEventQueue(encounter('b'))
    expect([first.id, second.id]).toEqual([1, 2])
    // Each take finds and reserves its item within one readwrite transaction, so the second page
    // already sees the first item as reserved.
    const taken = await Promise.all([queue.consumeFromEventQueue(), openPage().consumeFromEventQueue()])
    expect(taken.map(item => item?.data).sort()).toEqual([encounter('a'), encounter('b')])
    expect([await queue.getCount(), (await queue.peekFromQueue(first.id))?.state]).toEqual([0, 'reserved'])
    expect(await queue.consumeFromEventQueue()).toBeUndefined()

    // Released in the wrong order on purpose: the next take goes by number, not by the time of
    // release.
    await queue.releaseFromQueue(second)
    await queue.releaseFromQueue(first)
    await expect(queue.releaseFromQueue(first)).rejects.toThrow('not reserved')
    expect(await queue.consumeFromEventQueue()).toMatchObject({
      id: first.id,
      tube: 'event_queue',
      priority: 1024,
      ttr: 10,
    })
    expect((await queue.consumeFromEventQueue(first))?.id).toBe(second.id)
    expect(await queue.removeFromQueue(first)).toMatchObject({ data: encounter('a') })
    expect([await queue.removeFromQueue(first), await queue.peekFromQueue(first.id)]).toEqual([undefined, undefined])
  })

  it('moves an event to the error queue as a new item that keeps its history, and its successor behind it', async () => {
    const item = await queue.addToEventQueue(encounter('a'))
    await queue.consumeFromEventQueue()
    const history = {
      met: { forbidden: 1 },
      refusal: 'Drug is retired',
      posted: { orders: [{ concept: { uuid: 'smear' } }] },
    }
    await queue.remember(item, history)
    // Numbers so far: the item is 1, this successor 2, the Ward_db event 3. The move deletes 1 and
    // adds 4 on the error queue.
    const successor = await queue.addToEventQueue(encounter('a'))
    await queue.addToEventQueue(encounter('a', 'Ward_db'))
    const moved = await queue.moveToErrorQueue(item)
    expect(moved.id).toBeGreaterThan(successor.id)
    expect([await queue.getCount(), await queue.getErrorCount()]).toEqual([2, 1])
    // Item 2 is older but is passed over, as an item on the error queue comes before one of the
    // same record on the event queue, whatever their numbers. Ward_db/a is another record and is
    // free to go.
    expect((await queue.consumeFromEventQueue())?.data).toEqual(encounter('a', 'Ward_db'))
    expect(await queue.consumeFromErrorQueue()).toMatchObject({ data: encounter('a'), ...history })
    // Taking the failed item isn't enough to let its successor go; it has to be gone from the
    // queue.
    expect(await queue.consumeFromEventQueue()).toBeUndefined()
    await queue.removeFromQueue(moved)
    expect((await queue.consumeFromEventQueue())?.id).toBe(successor.id)
  })

  it('returns an item that was neither deleted nor released in time, also to a later page, but never during a push', async () => {
    await queue.addToEventQueue(encounter('a'))
    await queue.consumeFromEventQueue()
    // Reserved at 1,000,000, the item expires at 1,010,000. At 1,009,999 it is still held, and one
    // millisecond later it counts as overdue.
    time += 9_999
    expect([await openPage().getCount(), await openPage().isEmpty()]).toEqual([0, false])
    time += 1
    await queue.pushAlone(async () => {
      const posting = await queue.consumeFromEventQueue()
      // The reservation is long over, but overdue items are put back only if the push lock is
      // free. Otherwise another page could send the same event a second time.
      time += 60_000
      expect([posting?.data, await openPage().getCount(), await openPage().consumeFromEventQueue()]).toEqual([
        encounter('a'),
        0,
        undefined,
      ])
    })
    expect(await openPage().getCount()).toBe(1)
  })

  it('lets one push run at a time', async () => {
    const first = slowWrite()
    const log: string[] = []
    const pushes = [queue.pushAlone(first.run), openPage().pushAlone(async () => log.push('second'))]
    await first.begun
    // Saves and pushes hold different locks, so a save needn't wait for the end of a push.
    await queue.saveAndQueue(encounter('a'), async () => log.push('a save'))
    first.finish()
    await Promise.all(pushes)
    expect(log).toEqual(['a save', 'second'])
  })

  // The clock starts at 1,000,000 and remember, at 1,008,000, sets the expiry to 1,018,000. Posted
  // and seen at 1,012,000, the item has 6,000 left. With the clock an hour back, 3,610,000 would
  // be left, which is cut to the 10,000 of a full time to run. An item without posted never went
  // out, so nothing is waited for.
  it.each([
    { left: 'only taken', history: {}, since: 0, waits: 0 },
    { left: 'posted', history: { posted: {} }, since: 4_000, waits: 6_000 },
    { left: 'posted before the clock was set back', history: { posted: {} }, since: -3_600_000, waits: 10_000 },
  ])('gives a push what a closed page had $left after $waits ms', async ({ history, since, waits }) => {
    const item = await queue.addToEventQueue(encounter('a'))
    await queue.consumeFromEventQueue()
    // Shows that remember begins the time anew: with the first expiry of 1,010,000, the second
    // case would wait 0.
    time += 8_000
    const next = openPage()
    await next.remember(item, history)
    time += since
    let waited = 0
    const { setTimeout } = globalThis
    // Adds up the delays that are asked for and fires at once, so the test takes no real time.
    vi.stubGlobal('setTimeout', (then: () => void, milliseconds = 0) => {
      waited += milliseconds
      return setTimeout(then)
    })
    const taken = await next.pushAlone(() => queue.consumeFromEventQueue())
    expect([taken?.id, waited]).toEqual([item.id, waits])
  })
})

describe('saveAndQueue', () => {
  it('holds the event while the record is written, however long that takes', async () => {
    const write = slowWrite()
    const saved = queue.saveAndQueue(encounter('a'), write.run)
    await write.begun
    // Far beyond the expiry, yet the item isn't put back, because the save still holds its lock.
    time += 60_000
    expect([await queue.consumeFromEventQueue(), await queue.isUnsent('OPD_db', 'a')]).toEqual([undefined, true])
    expect([await queue.isUnsent('OPD_db', 'b'), await queue.isUnsent('Ward_db', 'a')]).toEqual([false, false])
    write.finish()
    await saved
    expect(await queue.getCount()).toBe(1)
  })

  it('uses the event that still waits, whose record was never sent as a new patient', async () => {
    await queue.saveAndQueue(newPatient, async () => 1)
    expect(await queue.saveAndQueue(editedPatient, async () => 'stored')).toBe('stored')
    // The older event keeps its data, and with it the url of a new patient.
    expect([await queue.getCount(), (await queue.consumeFromEventQueue())?.data]).toEqual([1, newPatient])
  })

  it('puts a successor when the event is already on its way', async () => {
    await queue.saveAndQueue(newPatient, async () => 1)
    const posting = await queue.consumeFromEventQueue()
    await queue.saveAndQueue(editedPatient, async () => 2)
    // The successor is ready, but waits until the earlier item of its record is removed.
    expect(await queue.consumeFromEventQueue()).toBeUndefined()
    if (posting) await queue.removeFromQueue(posting)
    expect((await queue.consumeFromEventQueue())?.data).toEqual(editedPatient)
  })

  it('takes away after a failed write only what it put itself', async () => {
    const failing = () => Promise.reject(new Error('disk full'))
    await expect(queue.saveAndQueue(encounter('a'), failing)).rejects.toThrow('disk full')
    expect(await queue.isUnsent('OPD_db', 'a')).toBe(false)
    await queue.saveAndQueue(encounter('a'), async () => 1)
    await expect(queue.saveAndQueue(encounter('a'), failing)).rejects.toThrow('disk full')
    expect(await queue.getCount()).toBe(1)
  })

  it('fails without writing when the event cannot be put, but not when only its release fails', async () => {
    const refuse = (operation: 'add' | 'put') =>
      vi.spyOn(IDBObjectStore.prototype, operation).mockImplementationOnce(() => {
        throw new DOMException('disk full', 'QuotaExceededError')
      })
    // The refusal is set up inside the write because a new event is held with add; the next put is
    // then the one that releases it.
    const write = vi.fn(async () => refuse('put'))
    refuse('add')
    await expect(queue.saveAndQueue(newPatient, write)).rejects.toThrow('disk full')
    expect(write).not.toHaveBeenCalled()
    await queue.saveAndQueue(newPatient, write)
    expect(await queue.getCount()).toBe(0)
    // The release was lost, so the event comes back when its reservation is over.
    time += 10_000
    expect(await queue.getCount()).toBe(1)
  })

  it.each(['on its way', 'sent'])('puts the event again when a slow write finds it %s', async fate => {
    const write = slowWrite()
    const saved = queue.saveAndQueue(encounter('a'), write.run)
    await write.begun
    // The save knows its own reservation by its expiry. The later take expires at 1,021,000
    // instead of 1,010,000; had time stood still, both would look the same.
    time += 11_000
    // As a window does that has no locks in common with this one.
    await queue.releaseFromQueue({ id: 1 })
    const taken = await queue.consumeFromEventQueue()
    if (taken && fate === 'sent') await queue.removeFromQueue(taken)
    write.finish()
    await saved
    // What is left after this can only be the event that the save put again.
    await queue.removeFromQueue({ id: 1 })
    expect((await queue.consumeFromEventQueue())?.data).toEqual(encounter('a'))
  })

  it('keeps saves apart from each other and from what comes from the server', async () => {
    const write = slowWrite()
    const log: string[] = []
    const saved = queue.saveAndQueue(encounter('a'), write.run).then(() => log.push('saved'))
    await write.begun
    // Asks before the save of b does, but runs after it: it tries again at intervals instead of
    // standing in line for the lock.
    const stored = queue.betweenSaves(async () =>
      log.push(`unsent: ${[...(await queue.unsentAmong('OPD_db', ['a', 'b']))]}`),
    )
    const other = queue.saveAndQueue(encounter('b'), async () => log.push('another save'))
    write.finish()
    await Promise.all([saved, other, stored])
    expect(log).toEqual(['saved', 'another save', 'unsent: a,b'])
  })

  it('lets several downloads store in turn, each as it has asked', async () => {
    const log: string[] = []
    const download = async (name: string) => {
      // Part 2 is asked for only when part 1 is stored. By then the other download is already in
      // line, so the two alternate.
      for (const part of [1, 2]) await queue.betweenSaves(async () => log.push(`${name}${part}`))
    }
    await Promise.all(['patients ', 'encounters '].map(download))
    expect(log).toEqual(['patients 1', 'encounters 1', 'patients 2', 'encounters 2'])
  })
})
