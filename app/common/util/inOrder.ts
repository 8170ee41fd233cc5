import { oneAtATime } from './oneAtATime'

interface Width {
  /** How many items are worked on at a time. */
  readonly lanes: number
  /** How many items the work may be ahead of what is stored. */
  readonly ahead: number
}

/**
 * Works on several items at a time and stores the results in the items' order, as many together as are ready.
 * A failure ends the work; everything before it is stored first, nothing after it is.
 */
export async function inOrder<T, R>(
  items: Iterator<T> | AsyncIterator<T>,
  work: (item: T) => Promise<R>,
  store: (results: readonly R[]) => Promise<unknown>,
  { lanes, ahead }: Width,
): Promise<void> {
  const done = new Map<number, R>()
  const failures: unknown[] = []
  let taken = 0
  let stored = 0

  const storeReady = oneAtATime(async () => {
    const ready: R[] = []
    while (done.has(stored + ready.length)) ready.push(done.get(stored + ready.length) as R)
    if (!ready.length) return
    await store(ready)
    for (const _ of ready) done.delete(stored++)
  })

  const lane = async () => {
    while (!failures.length) {
      const place = taken++
      const item = await items.next()
      if (item.done) return
      done.set(place, await work(item.value))
      const storing = storeReady().catch(failure => failures.push(failure))
      if (place - stored > ahead) await storing
    }
  }

  await Promise.all(Array.from({ length: lanes }, () => lane().catch(failure => failures.push(failure))))
  await storeReady().catch(failure => failures.push(failure))
  if (failures.length) throw failures[0]
}
