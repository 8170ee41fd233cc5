/*
 * Checks how `KnownConcepts` weighs its three sources: names found earlier today, the device's
 * store and the server. Each test opens a page on a chosen platform, and many then silence the
 * server to show which answers survive without it. True and false are firm answers, while
 * undefined means that nobody could tell.
 */
import { expect, it, vi } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { V1 } from '../../../../sandbox/server/http/paths'
import { aDevice, type DevicePage, type TestPlatform } from '../../../../tests/device/testDevice'
import { KnownConcepts } from './knownConcepts'

async function aPage(platform: TestPlatform) {
  const device = await (await aDevice({ platform, server: createServer({ patients: 1 }) })).setUp('nurse')
  const { server } = device
  const page = device.openPage({ knownConcepts: KnownConcepts }) as unknown as DevicePage & {
    knownConcepts: KnownConcepts
  }
  // A failing status counts as silence: the lookup turns it into undefined, and that instance asks
  // the server no more.
  const silence = () => server.faults.add({ request: `GET ${V1}/concept`, status: 503, body: '' })
  return { device, known: page.knownConcepts, page, silence, server }
}

it.each(['online', 'chrome-app'] as const)(
  'tells a name that no concept has from one in other capitals: %s',
  async on => {
    const { known } = await aPage(on)
    // `has` goes first, so `hasSpelt` may answer from what the first lookup left behind; both must
    // still agree with the spelling asked for.
    const answers = async (name: string) => [await known.has(name), await known.hasSpelt(name)]
    expect(await answers('Pulse')).toEqual([true, true])
    expect(await answers('pulse')).toEqual([true, false])
    expect(await answers('Pulze')).toEqual([false, false])
  },
)

it('finds the concept of that very name among others that differ in capitals', async () => {
  const { known, server } = await aPage('online')
  // The wrong spelling comes first on purpose: taking the first result would yield 'PULSE', which
  // differs from 'Pulse' in capitals alone and would count as misspelt.
  const body = { results: ['PULSE', 'Pulse'].map(name => ({ uuid: name, name: { name } })) }
  server.faults.add({ request: `GET ${V1}/concept`, status: 200, body })
  expect(await known.hasSpelt('Pulse')).toBe(true)
})

it('denies nothing that only the server could know while it is silent', async () => {
  const { known, silence } = await aPage('chrome-app')
  silence()
  // The store holds 'Pulse', so that one needs no server. 'Pulze' is not in the store, which
  // proves nothing, so the answer is undefined and not false.
  expect([await known.has('Pulse'), await known.has('Pulze'), await known.hasSpelt('Pulze')]).toEqual([
    true,
    undefined,
    undefined,
  ])
})

it('reads no more of the store than the concept of that name: a tablet stands still meanwhile', async () => {
  const { known, page, silence } = await aPage('chrome-app')
  silence()
  const read = vi.spyOn(page.offlineDbService, 'getConceptByName')
  await known.has('Pulze')
  expect(read.mock.calls).toEqual([['Pulze']])
})

it('lets a person type between two names that are looked up on a tablet', async () => {
  const { known } = await aPage('android')
  const done: string[] = []
  // This timer is queued before the first lookup. 'typed' can come first only if a lookup gives
  // way to the event loop before it finishes; promises alone would not let the timer run.
  setTimeout(() => done.push('typed'))
  for (const name of ['Pulse', 'Temperature']) {
    await known.has(name)
    done.push(name)
  }
  expect(done).toEqual(['typed', 'Pulse', 'Temperature'])
})

it('asks once a day for a name that there is, and each time for one that is misspelt or missing', async () => {
  const { device, known, silence } = await aPage('online')
  await Promise.all(['Pulse', 'pulse', 'WEIGHT', 'Pulze'].map(name => known.has(name)))
  silence()
  // A second page has a new instance with no answers in memory, so whatever it knows with the
  // server silent comes from the names kept for the day.
  const later = (device.openPage({ knownConcepts: KnownConcepts }) as unknown as { knownConcepts: KnownConcepts })
    .knownConcepts
  // 'pulse' and 'WEIGHT' are true because `has` ignores capitals among the kept names. 'Pulze' was
  // not found and so not kept, which leaves it undefined now.
  const answers = await Promise.all(['Pulse', 'pulse', 'WEIGHT', 'Pulze'].map(name => later.has(name)))
  expect(answers).toEqual([true, true, true, undefined])
  // Only the right spelling was kept, so the exact comparison finds no 'WEIGHT' and would need the
  // server.
  expect(await later.hasSpelt('WEIGHT')).toBeUndefined()
})
