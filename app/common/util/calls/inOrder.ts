import { oneAtATime } from './oneAtATime'

interface Width {
  /** How many items are worked on at a time. */
  readonly lanes: number
  /** How many items may have been begun and not yet stored. No group is larger. */
  readonly ahead: number
}

/**
 * Milliseconds that a result waits for others to be stored with: a durable write costs much the same for one as for
 * fifty.
 */
const GATHERING = 500

/**
 * Works on several items at a time and stores the results in the items' order, in groups.
 * A failure ends the work; everything before it is stored first, nothing after it is.
 */
export async function inOrder<T, R extends object>(
  items: Iterator<T> | AsyncIterator<T>,
  work: (item: T) => Promise<R>,
  store: (results: readonly R[]) => Promise<unknown>,
  { lanes, ahead }: Width,
): Promise<void> {
  const results = new Map<number, R>()
  const failures: unknown[] = []
  const resting: (() => void)[] = []
  let taken = 0
  let stored = 0
  let isOver = false
  let gathering: ReturnType<typeof setTimeout> | undefined

  const wakeLanes = () => {
    for (const wake of resting.splice(0)) wake()
  }
  const end = (...reasons: unknown[]) => {
    failures.push(...reasons)
    isOver = true
    wakeLanes()
  }

  // A group that fails leaves a gap in `results`, which nothing behind it passes.
  const storeReady = oneAtATime(async () => {
    const ready: R[] = []
    for (let next = results.get(stored); next; next = results.get(stored + ready.length)) {
      results.delete(stored + ready.length)
      ready.push(next)
    }
    if (ready.length) await store(ready)
    stored += ready.length
  })

  const storeNow = () => {
    clearTimeout(gathering)
    gathering = undefined
    return storeReady().then(wakeLanes, end)
  }

  const workOnNext = async () => {
    const place = taken++
    const item = await items.next()
    if (item.done) return end()
    results.set(place, await work(item.value))
    if (results.size >= ahead / 2) void storeNow()
    else gathering ??= setTimeout(storeNow, GATHERING)
  }

  const lane = async () => {
    while (!isOver)
      await (taken - stored < ahead ? workOnNext().catch(end) : new Promise<void>(wake => resting.push(wake)))
  }

  await Promise.all(Array.from({ length: lanes }, lane))
  await storeNow()
  if (failures.length) throw failures[0]
}
