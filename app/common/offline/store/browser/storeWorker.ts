import type { StoreOperations } from '../core/operations'
import { asStoreFailure, StoreFailure } from '../core/storeFailure'
import type { Database } from '../localStore'

export type Operation = keyof StoreOperations
export type Answer<K extends Operation> = ReturnType<StoreOperations[K]>

export interface StoreCall {
  readonly id: number
  readonly operation: Operation
  /** The arguments as JSON text: a plain copy, whatever the page keeps them in. */
  readonly args: string
  /** The page's patient database at the time of the call. */
  readonly current: Database | undefined
}

export type StoreAnswer =
  | { readonly id: number; readonly answer: unknown }
  | { readonly id: number; readonly failure: Pick<StoreFailure, 'code' | 'message'> }

declare global {
  interface Window {
    /** Made by the head of a built page, so that it starts while the page's scripts come. */
    earlyStoreWorker?: Worker
  }
}

interface Waiting {
  readonly call: StoreCall
  done(answer: unknown): void
  failed(reason: StoreFailure): void
}

/**
 * The page's end of the line to the worker that has the files of the store. The worker starts with the first call.
 *
 * A browser freezes windows in the background together with their workers, and a frozen worker can hand the files to
 * nobody. So it is ended before that, and what it had not answered is asked again when the window wakes. Any write of
 * the store may be repeated.
 */
export class StoreWorker {
  private worker: Worker | undefined
  private readonly waiting = new Map<number, Waiting>()
  private readonly together: StoreCall[] = []
  private lastId = 0
  private isFrozen = false

  constructor() {
    document.addEventListener('freeze', () => this.freeze())
    document.addEventListener('resume', () => this.resume())
  }

  call<K extends Operation>(operation: K, args: readonly unknown[], current: Database | undefined): Promise<Answer<K>> {
    return new Promise((done, failed) => {
      const call: StoreCall = { id: ++this.lastId, operation, args: JSON.stringify(args), current }
      if (!this.isFrozen) this.send(call)
      this.waiting.set(call.id, { call, done, failed })
    })
  }

  /**
   * What a screen asks for at one moment goes, and is answered, in one message: else each answer would have it drawn
   * anew.
   */
  private send(call: StoreCall): void {
    if (this.together.push(call) > 1) return
    queueMicrotask(() => this.post(this.together.splice(0)))
  }

  private post(calls: readonly StoreCall[]): void {
    try {
      this.worker ??= this.start()
      this.worker.postMessage(calls)
    } catch (reason) {
      const { code, message } = asStoreFailure(reason)
      for (const { id } of calls) this.settle({ id, failure: { code, message } })
    }
  }

  private start(): Worker {
    // Keeps the browser from clearing the store away when it runs short of room.
    void navigator.storage?.persist?.()
    const worker = self.earlyStoreWorker ?? new Worker(new URL('../worker/worker.ts', import.meta.url))
    delete self.earlyStoreWorker
    worker.onmessage = ({ data }: MessageEvent<readonly StoreAnswer[]>) => {
      for (const answer of data) this.settle(answer)
    }
    worker.onerror = ({ message }) => this.giveUp(message || 'The store could not be started')
    return worker
  }

  private stop(): void {
    this.worker?.terminate()
    this.worker = undefined
  }

  private settle(data: StoreAnswer): void {
    const waiting = this.waiting.get(data.id)
    this.waiting.delete(data.id)
    if ('failure' in data) waiting?.failed(new StoreFailure(data.failure.code, data.failure.message))
    else waiting?.done(data.answer)
  }

  /** The next call tries again with a new worker. */
  private giveUp(message: string): void {
    this.stop()
    for (const { failed } of this.waiting.values()) failed(new StoreFailure('failed', message))
    this.waiting.clear()
  }

  private freeze(): void {
    this.isFrozen = true
    this.stop()
  }

  private resume(): void {
    this.isFrozen = false
    for (const { call } of this.waiting.values()) this.send(call)
  }
}
