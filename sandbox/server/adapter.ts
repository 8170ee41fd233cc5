import type { HttpAdapter, HttpRequest, HttpResponse } from '../../app/common/page/http/xhrAdapter'

interface Connection {
  readonly incoming: { readonly socket: { destroy(): unknown } }
}

/** What a request needs of a server in the same process. */
export interface NearServer {
  readonly app: { fetch(request: Request, connection: Connection): Response | Promise<Response> }
}

/** What a browser keeps of the server's cookies; there is one server, so names are enough. */
class CookieJar {
  private readonly cookies = new Map<string, string>()

  get header(): string {
    return [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ')
  }

  keep(lines: readonly string[]): void {
    for (const line of lines) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
      if (/max-age=0/i.test(line)) this.cookies.delete(name)
      else this.cookies.set(name, value)
    }
  }
}

/**
 * Carries the requests of a page's HTTP client to a server in the same process, whatever host they name, with time
 * limits, and with cookies as a tablet has them: only where the request asks for them.
 */
export function adapterTo(server: NearServer): HttpAdapter {
  const jar = new CookieJar()

  async function send({
    method,
    url,
    body,
    withCredentials,
    ...asked
  }: HttpRequest): Promise<HttpResponse | undefined> {
    const headers = new Headers(asked.headers)
    if (withCredentials && jar.header) headers.set('Cookie', jar.header)
    const request = new Request(new URL(url, 'http://localhost'), { method, headers, body })
    let isCut = false
    const connection = { incoming: { socket: { destroy: () => (isCut = true) } } }
    const answer = await server.app.fetch(request, connection)
    if (isCut) return undefined
    if (withCredentials) jar.keep(answer.headers.getSetCookie())
    return { status: answer.status, data: await answer.text(), header: name => answer.headers.get(name) }
  }

  return request => {
    const tooLate = new Promise<undefined>(resolve => {
      request.signal?.addEventListener('abort', () => resolve(undefined))
      if (request.timeout) setTimeout(resolve, request.timeout)
    })
    return Promise.race([send(request), tooLate])
  }
}
