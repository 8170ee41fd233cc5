/*
 * Tests how `StoreWorker` gathers calls into messages and fails those that can't be sent, with
 * `EchoWorker` as the global `Worker`. It needs an environment with a `document`, on which
 * `StoreWorker` listens for freezing and resuming.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { answerTogether } from '../worker/answerTogether'
import { type StoreCall, StoreWorker } from './storeWorker'

afterEach(() => vi.unstubAllGlobals())

/** Answers each call with its arguments, except those of a database that hangs. */
class EchoWorker {
  /**
   * The number of answers in each message sent back. Static, because `StoreWorker` makes the
   * instance itself and the tests can't reach it.
   */
  static posts: number[] = []
  static refuses = false
  onmessage: ((event: object) => void) | undefined

  postMessage(calls: readonly StoreCall[]): void {
    if (EchoWorker.refuses) throw new DOMException('Data cannot be cloned, out of memory.', 'DataCloneError')
    const answerTo = ({ id, args, current }: StoreCall) =>
      current === 'hangs' ? new Promise<never>(() => {}) : Promise.resolve({ id, answer: JSON.parse(args)[0] })
    void answerTogether(calls, answerTo, data => {
      EchoWorker.posts.push(data.length)
      this.onmessage?.({ data })
    })
  }
}

function aWorker() {
  vi.stubGlobal('Worker', EchoWorker)
  EchoWorker.posts = []
  const worker = new StoreWorker()
  return (name: string, current?: string) => worker.call('getConcept', [name], current)
}

it('answers in one message what is asked at one moment, but for what takes longer', async () => {
  const ask = aWorker()
  expect(await Promise.all(['a', 'b', 'c'].map(name => ask(name)))).toEqual(['a', 'b', 'c'])
  const [first, , third] = [ask('a'), ask('b', 'hangs'), ask('c')]
  expect(await Promise.all([first, third])).toEqual(['a', 'c'])
  // The first three answers came in one message. Of the second three, `b` never settles, so `a`
  // and `c` came as two.
  expect(EchoWorker.posts).toEqual([3, 2])
})

it('fails what cannot be sent, and goes on with the next', async () => {
  const ask = aWorker()
  EchoWorker.refuses = true
  const refused = await Promise.allSettled([ask('a'), ask('b')])
  // Both calls shared the one message that was refused, so both fail.
  expect(refused.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  EchoWorker.refuses = false
  expect(await ask('c')).toBe('c')
})
