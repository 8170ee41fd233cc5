export interface HttpRequest {
  readonly method: string
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
  readonly withCredentials: boolean
  readonly asFile: boolean
  /** Milliseconds for the whole request; 0 sets no limit. */
  readonly timeout: number
  readonly signal?: AbortSignal
  /** Called whenever something has arrived or left. */
  readonly onProgress?: () => void
}

export interface HttpResponse {
  readonly status: number
  /** A text, or a `Blob` if a file was asked for. */
  readonly data: unknown
  header(name: string): string | null
}

/** Carries one request; answers nothing if no answer came. */
export type HttpAdapter = (request: HttpRequest) => Promise<HttpResponse | undefined>

/** None for one that the server keeps from this page: `getResponseHeader` would complain of the question. */
const headerOf = (request: XMLHttpRequest, name: string): string | null =>
  new RegExp(`^${name}: (.*)$`, 'im').exec(request.getAllResponseHeaders())?.[1] ?? null

/** `fetch` can't read the packaged files of a tablet. */
export const xhrAdapter: HttpAdapter = asked =>
  new Promise(resolve => {
    const request = new XMLHttpRequest()
    const giveUp = () => request.abort()
    const end = (response?: HttpResponse) => {
      asked.signal?.removeEventListener('abort', giveUp)
      resolve(response)
    }
    request.open(asked.method, asked.url)
    request.timeout = asked.timeout
    request.withCredentials = asked.withCredentials
    request.responseType = asked.asFile ? 'blob' : 'text'
    for (const [name, value] of Object.entries(asked.headers)) request.setRequestHeader(name, value)
    if (asked.onProgress) {
      request.onprogress = asked.onProgress
      // Whoever listens to an upload makes the browser ask the server first whether the request is allowed.
      if (asked.body !== undefined) request.upload.onprogress = asked.onProgress
    }
    request.onload = () =>
      end({
        // A packaged file has no status.
        status: request.status || 200,
        data: request.response,
        header: name => headerOf(request, name),
      })
    request.onerror = request.ontimeout = request.onabort = () => end()
    asked.signal?.addEventListener('abort', giveUp)
    request.send(asked.body)
  })
