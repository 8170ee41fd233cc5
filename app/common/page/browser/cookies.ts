interface CookieOptions {
  /** A cookie is removed only with the path that it was written with. */
  readonly path?: string
  /** Lifetime in days; without it the cookie ends with the browser. */
  readonly expires?: number
}

const SECONDS_A_DAY = 24 * 60 * 60

/** Cookies whose values are JSON text. They reach from one page of the app to the next. */
export class CookieStore {
  private defaultOptions: CookieOptions = {}
  private held = new Map<string, unknown>()
  private lifetimes: Readonly<Record<string, number>> = {}
  private mayShareHeld = () => true
  private mayHandOnHeld = () => true

  setDefaultOptions(options: CookieOptions): void {
    this.defaultOptions = options
  }

  /**
   * From now on these cookies change for this page only when it writes them itself. What it writes reaches the other
   * pages as long as `mayShare` says so, and what it holds reaches windows that it opens as long as `mayHandOn` does.
   * `lifetimes` names them, with their days.
   */
  hold(lifetimes: Readonly<Record<string, number>>, mayShare: () => boolean, mayHandOn: () => boolean): void {
    this.held = new Map(Object.keys(lifetimes).map(name => [name, this.read(name)]))
    this.lifetimes = lifetimes
    this.mayShareHeld = mayShare
    this.mayHandOnHeld = mayHandOn
  }

  /** Another page may have changed them since: a window that opens now begins with what this page holds. */
  share(): void {
    if (!this.mayHandOnHeld()) return
    for (const [name, value] of this.held) {
      if (JSON.stringify(value) === JSON.stringify(this.read(name))) continue
      if (value === undefined) this.remove(name, { path: '/' })
      else this.put(name, value, { path: '/', expires: this.lifetimes[name] })
    }
  }

  release(): void {
    this.held.clear()
  }

  /** Nothing for a cookie that is absent, empty or not written by this app. */
  get<T = unknown>(name: string): T | undefined {
    return this.held.has(name) ? (this.held.get(name) as T) : this.read(name)
  }

  put(name: string, value: unknown, options: CookieOptions = {}): void {
    this.write(name, JSON.stringify(value), options)
  }

  remove(name: string, options?: CookieOptions): void {
    this.write(name, '', { ...options, expires: 0 })
  }

  private read<T>(name: string): T | undefined {
    const prefix = `${encodeURIComponent(name)}=`
    const pair = document.cookie.split('; ').find(cookie => cookie.startsWith(prefix))
    if (!pair) return undefined
    try {
      return JSON.parse(decodeURIComponent(pair.slice(prefix.length)))
    } catch {
      return undefined
    }
  }

  private write(name: string, value: string, given: CookieOptions): void {
    const { path, expires } = { ...this.defaultOptions, ...given }
    if (this.held.has(name)) {
      this.held.set(name, value ? JSON.parse(value) : undefined)
      if (!this.mayShareHeld()) return
    }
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
