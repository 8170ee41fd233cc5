export interface CookieOptions {
  /** A cookie is removed only with the path that it was written with. */
  readonly path?: string
  /** Lifetime in days; without it the cookie ends with the browser. */
  readonly expires?: number
}

const SECONDS_A_DAY = 24 * 60 * 60

/** Cookies whose values are JSON text. They reach from one page of the app to the next. */
export class CookieStore {
  private defaultOptions: CookieOptions = {}

  setDefaultOptions(options: CookieOptions): void {
    this.defaultOptions = options
  }

  /** Nothing for a cookie that is absent, empty or not written by this app. */
  get<T = unknown>(name: string): T | undefined {
    const prefix = `${encodeURIComponent(name)}=`
    const pair = document.cookie.split('; ').find(cookie => cookie.startsWith(prefix))
    if (!pair) return undefined
    try {
      return JSON.parse(decodeURIComponent(pair.slice(prefix.length)))
    } catch {
      return undefined
    }
  }

  put(name: string, value: unknown, options?: CookieOptions): void {
    this.write(name, JSON.stringify(value), { ...this.defaultOptions, ...options })
  }

  remove(name: string, options?: CookieOptions): void {
    this.write(name, '', { ...this.defaultOptions, ...options, expires: 0 })
  }

  private write(name: string, value: string, { path, expires }: CookieOptions): void {
    const attributes = [
      path && `path=${path}`,
      expires !== undefined && `max-age=${Math.round(expires * SECONDS_A_DAY)}`,
      'SameSite=Lax',
    ]
    // biome-ignore lint/suspicious/noDocumentCookie: the asynchronous cookie interface is missing on older tablets and on packaged pages.
    document.cookie = [`${encodeURIComponent(name)}=${encodeURIComponent(value)}`, ...attributes.filter(Boolean)].join(
      '; ',
    )
  }
}
