import { model } from '../../page/model'
import { shareCall } from '../../util/calls/shareCall'
import type { Constants } from '../../util/constants/constants'
import type { AppDescriptor } from '../appDescriptor'

interface Connectivity {
  readonly showNetworkStatusMessage?: boolean
  readonly networkStatusCheckInterval?: number
}

interface Services {
  readonly appService: { getAppDescriptor(): Pick<AppDescriptor, 'getConfigValue'> | null }
  readonly constants: Pick<Constants, 'faviconUrl'>
}

const DEFAULT_INTERVAL = 5000
const ANSWER_WITHIN = 5000
const RETRY_AFTER = 10_000
const GOOD_NEWS_SHOWN_FOR = 5000

/**
 * Any answer will do. The page's HTTP client is not asked: it would tell people of an answer that is no news to them.
 */
export async function isReached(address: string): Promise<boolean> {
  try {
    await fetch(address, {
      method: 'HEAD',
      mode: 'no-cors',
      cache: 'no-store',
      signal: AbortSignal.timeout(ANSWER_WITHIN),
    })
    return true
  } catch {
    return false
  }
}

/** Watches whether the server can be reached, for the page's banner. */
export class OfflineStatusService {
  state: 'up' | 'down' = 'up'
  /** What the banner tells; nothing while all has been well for some time. */
  news: 'up' | 'down' | null = null
  private isWatching = false
  private retry: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly services: Services) {
    model(this, { services: false, isWatching: false, retry: false, check: false })
  }

  /** Starts the watch as the page's configuration says. One for each page, however often it is asked for. */
  setOfflineOptions(): void {
    if (this.isWatching) return
    this.isWatching = true
    this.checkOfflineStatus()
    setInterval(() => this.checkOfflineStatus(), this.connectivity.networkStatusCheckInterval || DEFAULT_INTERVAL)
    for (const change of ['online', 'offline']) window.addEventListener(change, () => void this.check())
  }

  /** Looks now. While the server cannot be reached, the watch tries again by itself. */
  checkOfflineStatus(): void {
    if (this.state === 'up') void this.check()
  }

  get isBannerShown(): boolean {
    return this.news !== null && this.connectivity.showNetworkStatusMessage !== false
  }

  private get connectivity(): Connectivity {
    return this.services.appService.getAppDescriptor()?.getConfigValue<Connectivity>('networkConnectivity') ?? {}
  }

  /** One at a time, so that an old check that has timed out never speaks after a newer one. */
  private readonly check = shareCall(async () => {
    const state = (await isReached(this.services.constants.faviconUrl)) ? 'up' : 'down'
    clearTimeout(this.retry)
    if (state === 'down') this.retry = setTimeout(() => void this.check(), RETRY_AFTER)
    if (state === this.state) return
    this.state = state
    this.news = state
    if (state === 'up') setTimeout(() => this.forgetGoodNews(), GOOD_NEWS_SHOWN_FOR)
  })

  private forgetGoodNews(): void {
    if (this.news === 'up') this.news = null
  }
}
