// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { inOrder } from './inOrder'

// With fake timers the half second of gathering passes only when a test moves the clock.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * Moving the clock by nothing still lets pending promise callbacks run, without using up any
 * gathering time.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)

/** Work on the numbers from 1 on that ends when the test says so, in any order. */
function numbers(last: number) {
  // Entries stay after their work has ended, so the keys show what was begun, in that order, and
  // the size shows how much.
  const open = new Map<number, { answer(): void; fail(): void }>()
  const items = (async function* () {
    for (let number = 1; number <= last; number++) yield number
  })()
  // The result is a list of one number because `inOrder` takes objects only; joined, a group of
  // three reads '1,2,3'.
  const work = (number: number) =>
    new Promise<number[]>((resolve, reject) =>
      open.set(number, { answer: () => resolve([number]), fail: () => reject(number) }),
    )
  const finish = async (...which: number[]) => {
    for (const number of which) open.get(number)?.answer()
    await settled()
  }
  return { items, work, open, finish }
}

it('works side by side and stores in order what has come together in half a second', async () => {
  const { items, work, open, finish } = numbers(5)
  const groups: string[] = []
  const all = inOrder(items, work, async group => groups.push(group.join()), { lanes: 3, ahead: 9 })
  await settled()
  expect([...open.keys()]).toEqual([1, 2, 3])
  await finish(2)
  // The timer that 2 started runs out here, but place 0 is still empty, so nothing is stored. The
  // result of 1 then starts a new half second, which 3 joins.
  await vi.advanceTimersByTimeAsync(500)
  await finish(1)
  await finish(3)
  expect(groups).toEqual([])
  await vi.advanceTimersByTimeAsync(500)
  expect(groups).toEqual(['1,2,3'])
  await finish(4, 5)
  await all
  expect(groups.join()).toBe('1,2,3,4,5')
})

it('stores everything before a failure and nothing after it', async () => {
  const { items, work, open, finish } = numbers(9)
  const groups: string[] = []
  const all = expect(
    inOrder(items, work, async group => groups.push(group.join()), { lanes: 3, ahead: 9 }),
  ).rejects.toBe(2)
  await settled()
  // The failure stops the lanes from taking 4. The work on 1 and 3 still ends, but the gap that 2
  // leaves keeps 3 from being stored.
  open.get(2)?.fail()
  await settled()
  await finish(3)
  await finish(1)
  await all
  expect([groups, open.size]).toEqual([['1'], 3])
})

it('goes only so far ahead of an item that takes long', async () => {
  const { items, work, open, finish } = numbers(6)
  const groups: string[] = []
  const all = inOrder(items, work, async group => groups.push(group.join()), { lanes: 2, ahead: 4 })
  await settled()
  // While 1 is open nothing can be stored, so after four items both lanes rest. Finishing 5 does
  // nothing here, since it has not begun.
  for (const number of [2, 3, 4, 5]) await finish(number)
  expect([...open.keys()]).toEqual([1, 2, 3, 4])
  for (const number of [1, 5, 6]) await finish(number)
  await all
  expect(groups).toEqual(['1,2,3,4', '5,6'])
})

it('waits for the store when it falls behind, and stores nothing more once it has failed', async () => {
  const { items, work, open, finish } = numbers(9)
  const stores: (() => void)[] = []
  const store = () => new Promise((_, reject) => stores.push(() => reject(new Error('full'))))
  const all = expect(inOrder(items, work, store, { lanes: 2, ahead: 3 })).rejects.toThrow('full')
  await settled()
  for (let number = 1; number <= 9; number++) await finish(number)
  stores[0]?.()
  await all
  // The failed store had already taken 1 and 2 out of the results. The last attempt therefore
  // finds place 0 empty and leaves 3 where it is.
  expect([open.size, stores.length]).toEqual([3, 1])
})
