import type { KeyValueStorage } from '../../common/page/browser/storage'
import { model } from '../../common/page/model'
import { hasOtherWindows, takeOver } from '../../common/util/calls/workerMessages'

interface Services {
  /** Nothing where the browser has no service workers. */
  readonly workers: ServiceWorkerContainer | undefined
  /** Over plain http no browser has them. */
  readonly isSecure: boolean
  readonly pageStorage: KeyValueStorage
  isOnline(): boolean
  alert(text: string): void
  note(...parts: readonly unknown[]): void
  openPage(address: string): void
}

const WORKER = './service-worker.js'
const SETUP_PAGE = 'offline/index.html#/device/chrome-app'
const FAIL_COUNT = 'serviceWorkerFailCount'
const MOST_RETRIES = 3
const MULTIPLE_TABS = 'multipleTabsAreOpen'

const PROBLEMS = {
  insecure: 'The address of the app must begin with https. Ask for the right one, or change it above.',
  unsupported: 'This browser cannot keep the app for work without a network. Please use a current version of Chrome.',
  otherTabs: 'The app is open in another tab or window. Close it there, then try again.',
  failed: 'The app could not be loaded completely. Check the connection, then try again.',
} as const

/**
 * Registering it again would wait behind the browser's own look for a new version, which never ends on a network that
 * hangs.
 */
async function installed(workers: ServiceWorkerContainer): Promise<ServiceWorkerRegistration | undefined> {
  const registration = await workers.getRegistration()
  return registration?.active?.scriptURL === new URL(WORKER, window.location.href).href ? registration : undefined
}

/** Installs the service worker, which keeps the app's pages on the device, and then opens the setup page. */
export class WorkerRegistration {
  /** Why the start has ended here, and what to do about it. */
  problem: string | null = null
  private readonly followed = new WeakSet<ServiceWorker>()

  constructor(private readonly services: Services) {
    model(this, { services: false, followed: false })
  }

  async registerServiceWorker(): Promise<void> {
    const { isSecure, workers, note } = this.services
    if (!workers) {
      note('serviceWorker is not supported in this browser.')
      this.problem = isSecure ? PROBLEMS.unsupported : PROBLEMS.insecure
      return
    }
    try {
      const registration = (await installed(workers)) ?? (await workers.register(WORKER, { type: 'module' }))
      await this.checkForMultipleClients(workers, registration)
      // A tab that stays open would keep the old version for ever.
      await takeOver(registration.waiting)
      this.handOver(registration)
    } catch (failure) {
      await this.fail(failure)
    }
  }

  async retryServiceWorkerDownload(): Promise<void> {
    const { pageStorage, isOnline, note } = this.services
    const failed = Number(pageStorage.getItem(FAIL_COUNT) ?? 0)
    if (failed >= MOST_RETRIES || !isOnline()) {
      note('session timed out')
      this.problem = PROBLEMS.failed
      return
    }
    pageStorage.setItem(FAIL_COUNT, String(failed + 1))
    note('Retrying serviceWorker install for ', failed + 1)
    await this.registerServiceWorker()
  }

  /** A login in a second window would change user and location under the first: it gives way. */
  private async checkForMultipleClients(
    workers: ServiceWorkerContainer,
    { active }: ServiceWorkerRegistration,
  ): Promise<void> {
    if (await hasOtherWindows(workers, active)) throw MULTIPLE_TABS
  }

  private handOver(registration: ServiceWorkerRegistration): void {
    registration.addEventListener('updatefound', () => this.follow(registration.installing))
    if (registration.active?.state === 'activated') {
      this.openSetup()
      return
    }
    this.services.note('The service worker is being installed')
    // It may have been found before anybody listened.
    this.follow(registration.installing ?? registration.waiting ?? registration.active)
  }

  private follow(worker: ServiceWorker | null): void {
    if (!worker || this.followed.has(worker)) return
    this.followed.add(worker)
    worker.addEventListener('statechange', () => {
      if (worker.state === 'installed' || worker.state === 'activated') this.openSetup()
      if (worker.state === 'redundant' && !this.services.workers?.controller) void this.retryServiceWorkerDownload()
    })
  }

  private async fail(failure: unknown): Promise<void> {
    if (failure === MULTIPLE_TABS) {
      this.problem = PROBLEMS.otherTabs
      return this.services.alert('close the other tabs')
    }
    this.services.note('Error during service worker registration:', failure)
    await this.retryServiceWorkerDownload()
  }

  private openSetup(): void {
    this.services.openPage(SETUP_PAGE)
  }
}
