type Mode = 'exclusive' | 'shared'

/** Does what browser locks do, inside this page only: pages over plain http and the tests have no others. */
export class PageLocks {
  private readonly holders = new Map<string, Set<{ readonly mode: Mode; readonly done: Promise<unknown> }>>()

  async request<T>(
    name: string,
    { mode, ifAvailable }: { mode: Mode; ifAvailable?: boolean },
    work: (lock: object | null) => Promise<T>,
  ): Promise<T> {
    const holders = this.holders.get(name) ?? new Set()
    this.holders.set(name, holders)
    const inTheWay = () => [...holders].filter(holder => mode === 'exclusive' || holder.mode === 'exclusive')
    if (ifAvailable && inTheWay().length) return work(null)
    while (inTheWay().length) await Promise.race(inTheWay().map(holder => holder.done))
    const call = work({})
    const holder = { mode, done: call.catch(() => undefined) }
    holders.add(holder)
    return call.finally(() => holders.delete(holder))
  }
}

const pageLocks = new PageLocks()
const locks = () => (globalThis.navigator?.locks as unknown as PageLocks | undefined) ?? pageLocks

/**
 * Waits for the lock of that name and holds it during `work`. Exclusive work has it alone, among all windows; shared
 * work tolerates other shared work. A window that dies lets go.
 */
export const whileLocked = <T>(name: string, mode: Mode, work: () => Promise<T>): Promise<T> =>
  locks().request(name, { mode }, work)

/** Does `work` alone if nobody holds the lock now; answers nothing when somebody does. */
export const ifUnlocked = <T>(name: string, work: () => Promise<T>): Promise<{ readonly answer: T } | undefined> =>
  locks().request(name, { mode: 'exclusive', ifAvailable: true }, async lock =>
    lock ? { answer: await work() } : undefined,
  )
