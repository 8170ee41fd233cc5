// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { fewAtATime } from './fewAtATime'
import { latestOnly } from './latestOnly'
import { oneAtATime } from './oneAtATime'
import { shareCall } from './shareCall'

/** Calls that end when the test says so. */
function calls() {
  // Entries are added when the work itself runs, so an index tells which call began first, and a
  // call that still waits in a queue has no entry.
  const open: { readonly name: string; answer(): void; fail(): void }[] = []
  const work = (name: string) =>
    new Promise<string>((resolve, reject) =>
      open.push({ name, answer: () => resolve(`${name}!`), fail: () => reject(new Error(name)) }),
    )
  return { open, work }
}
/**
 * A timer fires only after the promise callbacks already due have run, so by then a follow-up call
 * has had its chance to begin.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

describe('oneAtATime', () => {
  it('begins a call when the one before it has ended, also after a failure', async () => {
    const { open, work } = calls()
    const queued = oneAtATime(work)
    // The expectation is attached before the call fails; otherwise the rejection would for a
    // moment have nobody to handle it.
    const first = expect(queued('first')).rejects.toThrow('first')
    const second = queued('second')
    await settled()
    expect(open.map(call => call.name)).toEqual(['first'])
    open[0]?.fail()
    await first
    await settled()
    open[1]?.answer()
    expect(await second).toBe('second!')
  })
})

describe('fewAtATime', () => {
  it('begins the next call as soon as any has ended, also with a failure', async () => {
    const { open, work } = calls()
    const limited = fewAtATime(2, work)
    const answers = Promise.allSettled(['long', 'short', 'third', 'fourth'].map(name => limited(name)))
    // No pause is needed here: while places are free, `fewAtATime` begins the work within the call
    // itself.
    expect(open.map(call => call.name)).toEqual(['long', 'short'])
    // The failure hands the place of 'short' to 'third', and the answer to 'third' hands it to
    // 'fourth', while 'long' keeps the other place throughout.
    open[1]?.fail()
    await settled()
    open[2]?.answer()
    await settled()
    expect(open.map(call => call.name)).toEqual(['long', 'short', 'third', 'fourth'])
    // Two of these have settled already. A settled promise ignores a second answer, so 'short'
    // stays rejected.
    for (const call of open) call.answer()
    expect((await answers).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled'])
  })
})

describe('shareCall', () => {
  it('gives callers with equal arguments one call, and starts afresh once it has ended', async () => {
    const { open, work } = calls()
    const shared = shareCall(work)
    const answers = [shared('ward'), shared('ward'), shared('village')]
    // Both 'ward' calls have the key '["ward"]', so three callers cause two calls.
    expect(open.map(call => call.name)).toEqual(['ward', 'village'])
    for (const call of open) call.answer()
    expect(await Promise.all(answers)).toEqual(['ward!', 'ward!', 'village!'])

    const failing = expect(shared('ward')).rejects.toThrow('ward')
    open[2]?.fail()
    await failing
    // The entry goes with a failure too, so this is a new call: two at first, the one that failed,
    // and this one make four.
    void shared('ward')
    expect(open).toHaveLength(4)
  })
})

describe('latestOnly', () => {
  it('uses neither the answer nor the failure of an overtaken call', async () => {
    const { open, work } = calls()
    const shown: string[] = []
    const search = latestOnly(work, answer => shown.push(answer))
    const typed = ['a', 'an', 'ann'].map(text => search(text))
    // The third call is the latest, so its answer is used although it comes first. The other two
    // then end unseen, and `Promise.all` below does not reject.
    open[2]?.answer()
    open[1]?.fail()
    open[0]?.answer()
    await Promise.all(typed)
    expect(shown).toEqual(['ann!'])

    const last = expect(search('x')).rejects.toThrow('x')
    open[3]?.fail()
    await last
  })
})
