import { oneAtATime } from '../../../util/calls/oneAtATime'
import { StoreFailure } from '../core/storeFailure'

interface Holding {
  /** Takes hold of what only one window can have. */
  take(): Promise<void>
  leave(): void
}

const NAME = 'zanvik-store'
/**
 * With several busy windows each keeps the files at least this long, in milliseconds, because handing them over takes
 * about half of it.
 */
const LEAST_TURN = 100
/**
 * A window asks again and again: the files may be with one that cannot hand them over yet, or go to a third one first.
 */
const ASK_EVERY = 25
/** After this long a person is told, instead of being left to wait for a window that hangs. */
const PATIENCE = 60_000

/**
 * Lets one window at a time have the files. It keeps them until another window asks, and then hands them over between
 * two pieces of work. A window that closes or dies lets go by itself.
 */
export class Turns {
  private readonly asking = new BroadcastChannel(NAME)
  private readonly inOrder = oneAtATime((step: () => Promise<unknown>) => step())
  private turn: { readonly since: number; readonly end: () => void } | undefined

  constructor(private readonly holding: Holding) {
    this.asking.onmessage = () => this.inOrder(async () => this.passOn())
  }

  /** Does the work, in the order of the calls, while the files are here. */
  during(work: () => Promise<unknown>): Promise<unknown> {
    return this.inOrder(async () => {
      if (!this.turn) await this.take()
      return work()
    })
  }

  private async take(): Promise<void> {
    const end = await this.waitForTurn()
    try {
      await this.holding.take()
    } catch (failure) {
      end()
      throw failure
    }
    this.turn = { since: performance.now(), end }
  }

  /** Answers what ends the turn. */
  private waitForTurn(): Promise<() => void> {
    const ask = () => this.asking.postMessage('please')
    const timer = setInterval(ask, ASK_EVERY)
    const signal = AbortSignal.timeout(PATIENCE)
    return new Promise<() => void>((granted, failed) => {
      navigator.locks
        .request(NAME, { signal }, () => new Promise<void>(granted))
        .catch(failure =>
          failed(
            signal.aborted
              ? new StoreFailure('failed', 'Another window of the app keeps the store. Close it and try again.')
              : failure,
          ),
        )
      ask()
    }).finally(() => clearInterval(timer))
  }

  private passOn(): void {
    if (!this.turn || performance.now() - this.turn.since < LEAST_TURN) return
    this.holding.leave()
    this.turn.end()
    this.turn = undefined
  }
}
