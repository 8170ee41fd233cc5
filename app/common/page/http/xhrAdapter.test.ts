/*
 * Runs `xhrAdapter` against a real local server that the tests share. Each test adds a fault or
 * picks an address, sends a request through `ask`, and checks the answer or the server's journal.
 * The server must be listening before `ask` is called, because `origin` is empty until then.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createServer } from '../../../../sandbox/server'
import { xhrAdapter } from './xhrAdapter'

const server = createServer({ patients: 0 })
let origin: string

beforeAll(async () => {
  origin = await server.listen()
})
afterAll(() => server.close())
// Without this, `sentTo('/log')[0]` could be a request of an earlier test.
beforeEach(() => server.journal.clear())

const ask = (request: Partial<Parameters<typeof xhrAdapter>[0]> = {}) =>
  xhrAdapter({
    method: 'POST',
    url: `${origin}/log`,
    headers: { 'Content-Type': 'application/json' },
    body: '{"name":"Åsa"}',
    withCredentials: false,
    asFile: false,
    timeout: 0,
    ...request,
  })

it('sends what it is given, and answers whatever the server says', async () => {
  const onProgress = vi.fn()
  // A 409 must still resolve as an answer. The adapter gives null for `Via`, which the page isn't
  // shown, while `etag` is found whatever its case.
  server.faults.add({ request: '*', times: 1, status: 409, body: 'Déjà là', headers: { ETag: '"1"', Via: 'proxy' } })
  const answer = await ask({ onProgress })
  expect(answer).toMatchObject({ status: 409, data: 'Déjà là' })
  expect([answer?.header('etag'), answer?.header('Via')]).toEqual(['"1"', null])
  expect(server.journal.sentTo('/log')[0]).toMatchObject({ body: { name: 'Åsa' } })
  expect(onProgress).toHaveBeenCalled()
})

it('gives a file as one', async () => {
  const answer = await ask({ method: 'GET', url: `${origin}/zanvik/favicon.ico`, body: undefined, asFile: true })
  expect(answer?.data).toBeInstanceOf(Blob)
})

// The limits are functions because `AbortSignal.timeout` starts counting when it is made; made
// with the table, it could run out before its test begins. Both limits of 50 ms end well before
// the delay of 500.
it.each([
  ['the connection breaks', { cut: true }, () => ({})],
  ['its time is over', { delay: 500 }, () => ({ timeout: 50 })],
  ['it is given up', { delay: 500 }, () => ({ signal: AbortSignal.timeout(50) })],
])('answers nothing when %s', async (_, fault, limits) => {
  server.faults.add({ request: '*', times: 1, ...fault })
  expect(await ask(limits())).toBeUndefined()
})
