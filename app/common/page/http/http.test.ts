// @vitest-environment jsdom
import { describe, expect, it, vi } from 'vitest'
import { isRecord, isSetting } from './answers'
import { Http, HttpFailure, WRONG_ANSWER, withQuery } from './http'
import type { HttpAdapter, HttpRequest } from './xhrAdapter'

/**
 * Gives every request the same answer and keeps what was sent. A negative status stands for
 * silence: the adapter then resolves to undefined, which the client turns into a failure with -1.
 * There is no `Date` header, so the client's clock stays untouched.
 */
function serverThat(status: number, data = '', hostURL = 'https://clinic.example') {
  const sent: HttpRequest[] = []
  const adapter: HttpAdapter = async request => {
    sent.push(request)
    return status < 0 ? undefined : { status, data, header: name => new Headers({ ETag: '"1"' }).get(name) }
  }
  return { http: new Http({ constants: { hostURL } }, adapter), sent }
}

describe('the HTTP client', () => {
  // The last two are no JSON, so parsing throws and the text itself is handed on.
  it.each([
    ['{"a":1}', { a: 1 }],
    ['true', true],
    ['en, fr', 'en, fr'],
    ['', ''],
  ])('decodes %j whatever its type', async (text, value) => {
    const answer = await serverThat(200, text).http.get('/x')
    expect(answer.data).toEqual(value)
    expect(answer.header('ETag')).toBe('"1"')
  })

  // A 400 is held back from listeners while a replacement is sought. With one, a second request
  // goes out and succeeds, so nobody is told; with none, the first refusal is reported after all.
  // A 403 is no refusal of the record's content, so the replacement is never asked for and the
  // failure is told at once.
  it.each([
    [400, { id: 2 }, [{ id: 1 }, { id: 2 }], 0],
    [400, undefined, [{ id: 1 }], 1],
    [403, { id: 2 }, [{ id: 1 }], 1],
  ])('after %s sends %j in place of a record, and tells of what fails at last', async (status, other, posted, told) => {
    const sent: unknown[] = []
    const adapter: HttpAdapter = async ({ body }) => {
      sent.push(JSON.parse(body ?? ''))
      return { status: sent.length === 1 ? status : 200, data: '{}', header: () => null }
    }
    const http = new Http({ constants: { hostURL: '' } }, adapter)
    const listener = vi.fn()
    http.onFailure(listener)
    await http.post('/x', { id: 1 }, { amended: async () => other }).catch(failure => failure)
    expect([sent, listener.mock.calls.length]).toEqual([posted, told])
  })

  // A page needs a letter, `!` or `?` after its `<`, so `<5` passes. A text that opens like a
  // record but doesn't parse counts as torn, unless text was asked for. The last case decodes to
  // `{{name}}`, which differs from what arrived and so is not torn. With `accepts`, a page fails
  // even where text is wanted.
  it.each([
    ['\n<!DOCTYPE html><p>Log in to use this network', {}, true],
    ['<p>{{ patient.name }}</p>', { asText: true }, false],
    ['<p>Maintenance</p>', { asText: true, accepts: isSetting }, true],
    ['<5', {}, false],
    ['[]', { accepts: isRecord }, true],
    ['{"results":[{"uuid":"0c8a', {}, true],
    ['{{name}}', { asText: true }, false],
    ['"{{name}}"', {}, false],
  ])('takes a 200 with %j (%j) for a failure: %s', async (text, options, fails) => {
    // The address must lie below `/openmrs/ws/`, as torn records are looked for only there.
    const answer = await serverThat(200, text)
      .http.get('/openmrs/ws/rest/v1/x', options)
      .catch(failure => failure)
    // An answer and a failure both have a `status`, so one check serves for either.
    expect(answer.status).toBe(fails ? WRONG_ANSWER : 200)
  })

  it("tells the server's time by new answers only: one that the browser has kept bears the date of its day", async () => {
    // The second date is three days before the first and must be passed over; the third is one
    // second later and counts again.
    const dates = ['Sun, 20 Dec 2026 08:00:00 GMT', 'Thu, 17 Dec 2026 10:00:00 GMT', 'Sun, 20 Dec 2026 08:00:01 GMT']
    const left = dates.values()
    const adapter: HttpAdapter = async () => {
      const { value = '' } = left.next()
      return { status: 200, data: '{}', header: () => value }
    }
    const http = new Http({ constants: { hostURL: '' } }, adapter)
    const heard: string[] = []
    http.onDatedAnswer = ({ dated }) => heard.push(new Date(dated).toUTCString())
    for (const _ of dates) await http.get('/openmrs/ws/rest/v1/patientImage')
    expect(heard).toEqual([dates[0], dates[2]])
  })

  it('gives a list whole of which the server hands out parts, and no tag: that would tell of the first part alone', async () => {
    const asked: string[] = []
    const adapter: HttpAdapter = async ({ url }) => {
      asked.push(url)
      const start = Number(new URL(url, 'https://clinic.example').searchParams.get('startIndex') ?? 0)
      const part = { results: ['a', 'b', 'c', 'd', 'e'].slice(start, start + 2), links: [{ rel: 'prev' }] }
      // Five records in twos: the parts start at 0, 2 and 4, and the last, with `e` alone, has no
      // link to a next one.
      if (start < 4) part.links.push({ rel: 'next' })
      return { status: 200, data: JSON.stringify(part), header: () => '"1"' }
    }
    const http = new Http({ constants: { hostURL: '' } }, adapter)
    const whole = await http.get('/location?v=ref', { params: { tags: 'Login' } })
    expect(whole.data).toEqual({ results: ['a', 'b', 'c', 'd', 'e'] })
    expect(whole.header('ETag')).toBeNull()
    expect(asked).toEqual(['', '&startIndex=2', '&startIndex=4'].map(from => `/location?v=ref&tags=Login${from}`))
    // Whoever asks for a part, or sets a limit, gets the first answer as it came, although it
    // links to more.
    for (const part of [{ firstPart: true }, { params: { limit: 2 } }])
      expect((await http.get('/location', part)).data).toMatchObject({ results: ['a', 'b'] })
    // This server ignores the start index and promises more each time. The list must still end,
    // with no record twice.
    const { http: deaf } = serverThat(200, '{"results":["a","b"],"links":[{"rel":"next"}]}')
    expect((await deaf.get('/location')).data).toEqual({ results: ['a', 'b'] })
  })

  // Decoded, this would be the number 42.
  it('leaves text alone when asked to', async () => {
    expect((await serverThat(200, '42').http.get('/x', { asText: true })).data).toBe('42')
  })

  it.each([
    [-1, undefined],
    [304, ''],
    [500, { error: { message: 'Full' } }],
  ])('fails with status %i and the decoded body, after its listeners have heard of it', async (status, data) => {
    // Without data, `JSON.stringify` gives undefined, and the helper's empty default takes its
    // place.
    const { http } = serverThat(status, typeof data === 'string' ? data : JSON.stringify(data))
    const heard: HttpFailure[] = []
    http.onFailure(failure => heard.push(failure))
    const failure = await http.get('/x').catch(reason => reason)
    expect(failure).toBeInstanceOf(HttpFailure)
    expect(failure).toMatchObject({ status, data })
    expect(heard).toEqual([failure])
  })

  // The origin must be that of the configured server and the path must begin with `/openmrs` as a
  // whole segment: `/openmrs-old` and an `openmrs` further down don't count. A bare `/openmrs`
  // belongs to the page's own origin, which is another here.
  it.each([
    ['https://clinic.example/openmrs', true],
    ['https://elsewhere.example/openmrs', false],
    ['/openmrs', false],
    ['https://clinic.example/openmrs/ws/rest/v1/visit?patient=1', true],
    ['https://clinic.example/openmrs-old/ws', false],
    ['https://clinic.example/event-log-service/rest/eventlog/events', false],
    ['https://clinic.example/zanvik_config/openmrs/apps/home/home.json', false],
  ])('sends cookies to the OpenMRS of the configured server only: %s', async (url, sends) => {
    const { http, sent } = serverThat(200)
    await http.get(url)
    expect(sent[0]?.withCredentials).toBe(sends)
  })

  // JSON cannot hold a BigInt, so building the body throws before the adapter is called. The
  // caller gets that TypeError, not a failure with status -1.
  it('doesn’t take a request that cannot be made for a missing network', async () => {
    const { http, sent } = serverThat(200)
    await expect(http.post('/x', { dose: 1n })).rejects.toThrow(TypeError)
    expect(sent).toEqual([])
  })

  it('encodes what goes into an address', () => {
    expect(withQuery('/find?v=full', { q: 'a&b=c/ü', ids: ['1', '2'], none: null, absent: undefined })).toBe(
      '/find?v=full&q=a%26b%3Dc%2F%C3%BC&ids=1&ids=2',
    )
  })

  // Reading gets 10 seconds on a device and saving 30. An address once given up gets 30 at the
  // next reading, so asking twice takes 10 + 30 = 40. A patience of the caller's own replaces
  // these.
  it.each([
    ['reads', (http: Http) => http.get('/silent'), 10_000],
    ['asks again, after a longer wait,', (http: Http) => http.get('/silent').catch(() => http.get('/silent')), 40_000],
    ['saves', (http: Http) => http.post('/silent', {}), 30_000],
    ['is told to wait', (http: Http) => http.get('/silent', { patience: 120_000 }), 120_000],
  ])('on a device whoever %s is told that nobody answers', async (_, ask, limit) => {
    vi.useFakeTimers()
    // Settles only when the client aborts, so the time measured is the client's own.
    const adapter: HttpAdapter = ({ signal }) =>
      new Promise(resolve => signal?.addEventListener('abort', () => resolve(undefined)))
    const failed = vi.fn()
    // Not awaited: the request stays open until the clock is moved below.
    ask(new Http({ constants: { hostURL: '' } }, adapter)).catch(failed)
    await vi.advanceTimersByTimeAsync(limit - 1)
    expect(failed).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(failed).toHaveBeenCalledWith(expect.objectContaining({ status: -1 }))
    vi.useRealTimers()
  })

  it('gives a request up when nothing moves any more, however long it took before', async () => {
    vi.useFakeTimers()
    const moves: (() => void)[] = []
    const adapter: HttpAdapter = ({ signal, onProgress }) =>
      new Promise(resolve => {
        signal?.addEventListener('abort', () => resolve(undefined))
        if (onProgress) moves.push(onProgress)
      })
    const answer = new Http({ constants: { hostURL: '' } }, adapter)
      .get('/large', { patience: 1000 })
      .catch(failure => failure)
    // A promise cannot be asked whether it is settled, so this flag tells.
    let ended = false
    void answer.then(() => {
      ended = true
    })
    // Five steps of 900 ms make 4500, far beyond the patience of 1000, but each sign of progress
    // comes before that has run out and starts it anew.
    for (let second = 0; second < 5; second++) {
      await vi.advanceTimersByTimeAsync(900)
      moves[0]?.()
    }
    expect(ended).toBe(false)
    await vi.advanceTimersByTimeAsync(1001)
    expect(await answer).toMatchObject({ status: -1 })
    vi.useRealTimers()
  })
})
