import { type AxiosAdapter, AxiosError, type InternalAxiosRequestConfig } from 'axios'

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

const noAnswer = (config: InternalAxiosRequestConfig) => new AxiosError('Network Error', AxiosError.ERR_NETWORK, config)

/**
 * Carries the requests of a page's HTTP client to a server in the same process, whatever host they name, with time
 * limits, and with cookies as a tablet has them: only where the request asks for them.
 */
export function adapterTo(server: NearServer): AxiosAdapter {
  const jar = new CookieJar()

  async function send(config: InternalAxiosRequestConfig) {
    const headers = new Headers(config.headers.toJSON() as Record<string, string>)
    if (config.withCredentials && jar.header) headers.set('Cookie', jar.header)
    const request = new Request(new URL(config.url ?? '', 'http://localhost'), {
      method: config.method,
      headers,
      body: config.data,
    })
    let isCut = false
    const connection = { incoming: { socket: { destroy: () => (isCut = true) } } }
    const answer = await server.app.fetch(request, connection)
    if (isCut) throw noAnswer(config)
    if (config.withCredentials) jar.keep(answer.headers.getSetCookie())
    const response = {
      status: answer.status,
      statusText: answer.statusText,
      data: await answer.text(),
      headers: Object.fromEntries(answer.headers),
      config,
    }
    if (!config.validateStatus?.(response.status))
      throw new AxiosError(`Status ${response.status}`, AxiosError.ERR_BAD_RESPONSE, config, null, response)
    return response
  }

  return config => {
    const tooLate = new Promise<never>((_, reject) => {
      const giveUp = () => reject(noAnswer(config))
      config.signal?.addEventListener?.('abort', giveUp)
      if (config.timeout) setTimeout(giveUp, config.timeout)
    })
    return Promise.race([send(config), tooLate])
  }
}
