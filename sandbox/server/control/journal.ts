import type { HonoRequest } from 'hono'

/** A request as it arrived, and what the server made of it. */
export interface Received {
  readonly at: string
  readonly method: string
  readonly path: string
  readonly query: Readonly<Record<string, string[]>>
  readonly headers: Readonly<Record<string, string>>
  /** What it carried: JSON as its value, anything else as text. */
  readonly body?: unknown
  /**
   * The server's own answer, whether or not the sender ever got it; absent while it is at work, or when it never began.
   */
  status?: number
  answer?: unknown
}

const secretPaths = /\/password$/

function contentOf(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Every request to the server, in order. */
export class Journal {
  readonly requests: Received[] = []

  /** The records that the server was sent: what was posted, put or deleted. */
  get records(): Received[] {
    return this.requests.filter(({ method }) => method !== 'GET' && method !== 'HEAD')
  }

  /** The records sent to an address that contains the text. */
  sentTo(path: string): Received[] {
    return this.records.filter(entry => entry.path.includes(path))
  }

  add(request: HonoRequest, text: string): Received {
    const { authorization: _, cookie: __, ...headers } = request.header()
    const body = text && !secretPaths.test(request.path) ? { body: contentOf(text) } : {}
    const entry: Received = {
      at: new Date().toISOString(),
      method: request.method,
      path: request.path,
      query: request.queries(),
      headers,
      ...body,
    }
    this.requests.push(entry)
    return entry
  }

  clear(): void {
    this.requests.length = 0
  }
}
