import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { ownBrowser } from '../../sandbox/store/ownBrowser'
import { nativeScript } from '../../sandbox/tablet/nativeScript'
import { PATIENCE } from '../expect'
import { markPosts } from './callHeader'
import type { Device } from './page/device'
import { RESULTS } from './story'

declare const device: Record<string, (...args: unknown[]) => unknown>

/** One window of the device, as it is called from outside the browser. */
export type Window = Pick<Device, keyof Device>

/** A tablet has one web view: nothing can come between two calls of its shell that a page makes in one go. */
const ONE_THREAD = ['--process-per-site']

/** Where the page without screens stands, beside those of the app. */
export const WITHOUT_SCREENS = '/services/'

/** In milliseconds. A run of synchronisation waits two minutes for a request that nobody answers, and may meet two. */
const LONGEST_CALL = 300_000
const LONGEST_PICTURE = 10_000
/** So long after its end the driver may still tell what has failed with it. */
const LAST_ANSWERS = 5000

/** The device's browser, from one start to its death. It tells the server its name with each request. */
export class Browser {
  isKilled = false
  private readonly process
  private readonly context
  /** Fails soon after the browser has ended: whoever still waits for an answer of it then may wait for ever. */
  private readonly death: Promise<never>
  /** Where somebody works by fields and buttons. */
  private screen: Page | undefined

  constructor(
    profile: string,
    readonly address: string,
    private readonly name: string,
    private readonly isTablet: boolean,
  ) {
    this.process = ownBrowser(profile, [`--user-agent=${name}`, ...(isTablet ? ONE_THREAD : [])])
    this.context = this.process.connect()
    this.death = this.process.ended.then(async () => {
      await pause(LAST_ANSWERS, undefined, { ref: false })
      throw new Error('The browser has ended')
    })
    this.death.catch(() => undefined)
  }

  /** For calls that have no time limit of their own. On a busy machine a whole life may take long, but none of these. */
  async limited<T>(name: string, call: Promise<T>, limit = LONGEST_CALL): Promise<T> {
    const ended = new AbortController()
    const hangs = pause(limit, undefined, { ref: false, signal: ended.signal }).then(async () => {
      throw new Error(`The device hangs in: ${name}. ${await this.tellPlace()}`)
    })
    return Promise.race([call, hangs, this.death]).finally(() => {
      hangs.catch(() => undefined)
      ended.abort()
    })
  }

  /** Where the screen stands, with a picture of it if it can still draw itself. */
  async tellPlace(): Promise<string> {
    const { name, screen } = this
    if (!screen) return 'No screen is open'
    const path = `${RESULTS}/${name}.png`
    const isDrawn = await screen.screenshot({ path, fullPage: true, timeout: LONGEST_PICTURE }).then(
      () => true,
      () => false,
    )
    return `The screen stands at ${screen.url()}; ${isDrawn ? `see ${path}` : 'it no longer draws itself'}`
  }

  async openPage(path = '/'): Promise<Page> {
    this.screen = await this.limited(`opening ${path}`, this.newPage(path))
    return this.screen
  }

  private async newPage(path: string): Promise<Page> {
    const page = await (await this.context).newPage()
    page.setDefaultTimeout(PATIENCE)
    await markPosts(page)
    await page.setViewportSize({ width: 1280, height: 800 })
    // Without a graphics card a turning wheel costs as much as the work.
    await page.emulateMedia({ reducedMotion: 'reduce' })
    // The tablet's own pages bring it along.
    if (this.isTablet && path === WITHOUT_SCREENS) await page.addInitScript({ content: nativeScript() })
    await page.goto(this.address + path)
    return page
  }

  /** A further window of a device on which somebody is logged in. */
  async joinWindow(clockAhead: number): Promise<Window> {
    const window = await this.openWindow()
    await window.join(clockAhead)
    return window
  }

  async openWindow(): Promise<Window> {
    const page = await this.limited('opening a window', this.newPage(WITHOUT_SCREENS))
    // What stands behind another page is drawn once a second, and each press would wait for two drawings.
    await this.screen?.bringToFront()
    const call = (name: string, args: unknown[]) =>
      this.limited(
        name,
        page.evaluate(([name, args]) => device[name]?.(...args), [name, args] as const),
      )
    // Without a `then`, or it would be taken for a promise.
    return new Proxy({} as Window, {
      get: (_, name: string) => (name === 'then' ? undefined : (...args: unknown[]) => call(name, args)),
    })
  }

  close(): Promise<void> {
    return this.process.close()
  }

  /** Ends a browser in which nothing happens any more: whoever waits for it fails. Answers why. */
  async giveUp(): Promise<Error> {
    const place = await this.tellPlace()
    await this.process.kill()
    return new Error(`Nothing happens any more. ${place}`)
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
