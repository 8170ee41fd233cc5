interface Holding {
  /** Takes hold of what only one window can have. */
  take(): Promise<void>
  leave(): void
}

const NAME = 'zanvik-store'
/** With several busy windows each keeps the files at least this long, in milliseconds, because handing them over takes about half of it. */
const LEAST_TURN = 100

/**
 * Lets one window at a time have the files. It keeps them until another window asks, and then hands them over between two pieces
 * of work. A window that closes or dies lets go by itself.
 */
export class Turns {
  private readonly asking = new BroadcastChannel(NAME)
  private last: Promise<unknown> = Promise.resolve()
  private letGo: (() => void) | undefined
  private since = 0

  constructor(private readonly holding: Holding) {
    this.asking.onmessage = () => this.passOn()
  }

  /** Does the work, in the order of the calls, while the files are here. */
  during<T>(work: () => Promise<T>): Promise<T> {
    return this.oneByOne(async () => {
      if (!this.letGo) await this.take()
      return work()
    })
  }

  private oneByOne<T>(work: () => Promise<T> | T): Promise<T> {
    const call = this.last.then(work)
    this.last = call.catch(() => undefined)
    return call
  }

  private async take(): Promise<void> {
    const letGo = await new Promise<() => void>((granted, failed) => {
      navigator.locks.request(NAME, () => new Promise<void>(done => granted(done))).catch(failed)
      this.asking.postMessage('please')
    })
    try {
      await this.holding.take()
    } catch (failure) {
      letGo()
      throw failure
    }
    this.letGo = letGo
    this.since = Date.now()
    // Who asked before this window had the files was not heard.
    const { pending = [] } = await navigator.locks.query()
    if (pending.some(({ name }) => name === NAME)) this.passOn()
  }

  private passOn(): void {
    if (!this.letGo) return
    const rest = this.since + LEAST_TURN - Date.now()
    if (rest > 0) setTimeout(() => this.passOn(), rest)
    else void this.oneByOne(() => this.leave())
  }

  private leave(): void {
    if (!this.letGo) return
    this.holding.leave()
    this.letGo()
    this.letGo = undefined
  }
}
