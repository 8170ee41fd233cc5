import { ownBrowser } from '../../sandbox/store/ownBrowser'
import type { Device } from './page/device'

declare const device: Record<string, (...args: unknown[]) => unknown>

/** One window of the device, as it is called from outside the browser. */
export type Window = Pick<Device, keyof Device>

/** The device's browser, from one start to its death. */
export class Browser {
  isKilled = false
  private readonly process
  private readonly context

  constructor(
    profile: string,
    private readonly address: string,
  ) {
    this.process = ownBrowser(profile)
    this.context = this.process.connect()
  }

  async openWindow(): Promise<Window> {
    const page = await (await this.context).newPage()
    await page.goto(this.address)
    const call = (name: string, args: unknown[]) =>
      page.evaluate(([name, args]) => device[name]?.(...args), [name, args] as const)
    // Without a `then`, or it would be taken for a promise.
    return new Proxy({} as Window, {
      get: (_, name: string) => (name === 'then' ? undefined : (...args: unknown[]) => call(name, args)),
    })
  }

  kill(): Promise<void> {
    this.isKilled = true
    return this.process.kill()
  }

  killIn(milliseconds: number): void {
    setTimeout(() => void this.kill(), milliseconds)
  }

  /** Waits for work in the browser, whose failure is none once the browser has been killed. */
  async untilKilled(work: Promise<unknown>): Promise<void> {
    await work.catch(failure => (this.isKilled ? undefined : Promise.reject(failure)))
  }
}
