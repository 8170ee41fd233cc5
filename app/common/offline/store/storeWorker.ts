import type { StoreOperations } from './core/operations'
import { StoreFailure } from './core/storeFailure'

export interface StoreCall {
  readonly id: number
  readonly operation: keyof StoreOperations
  /** The arguments as JSON text: a plain copy, whatever the page keeps them in. */
  readonly args: string
}

export type StoreAnswer = { readonly id: number; readonly answer: unknown } | { readonly id: number; readonly failure: Pick<StoreFailure, 'code' | 'message'> }

interface Waiting {
  readonly done: (answer: never) => void
  readonly failed: (reason: unknown) => void
}

/** The page's end of the line to the worker that has the files of the store. The worker starts with the first call. */
export class StoreWorker {
  private worker: Worker | undefined
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0

  call<K extends keyof StoreOperations>(operation: K, args: readonly unknown[]): Promise<ReturnType<StoreOperations[K]>> {
    return new Promise((done, failed) => {
      const call: StoreCall = { id: ++this.lastId, operation, args: JSON.stringify(args) }
      this.waiting.set(call.id, { done, failed })
      this.worker ??= this.start()
      this.worker.postMessage(call)
    })
  }

  private start(): Worker {
    // Keeps the browser from clearing the store away when it runs short of room.
    void navigator.storage?.persist?.()
    const worker = new Worker(new URL('./worker/worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<StoreAnswer>) => this.settle(data)
    worker.onerror = ({ message }) => this.giveUp(message || 'The store could not be started')
    return worker
  }

  private settle(data: StoreAnswer): void {
    const call = this.waiting.get(data.id)
    this.waiting.delete(data.id)
    if ('failure' in data) call?.failed(new StoreFailure(data.failure.code, data.failure.message))
    else call?.done(data.answer as never)
  }

  /** The next call tries again with a new worker. */
  private giveUp(message: string): void {
    this.worker?.terminate()
    this.worker = undefined
    for (const { failed } of this.waiting.values()) failed(new StoreFailure('failed', message))
    this.waiting.clear()
  }
}
