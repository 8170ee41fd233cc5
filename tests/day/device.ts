import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Cookie, Page } from '@playwright/test'
import { ownBrowser } from '../../sandbox/store/ownBrowser'
import { watchPrinter } from '../printer'
import { CAMERA } from '../registration/steps'
import { test as withSandbox } from '../sandbox'

/** Key-value storage reaches the disk about once a minute, and the whole day of a test may be shorter than that. */
const PROMPT_STORAGE = '--enable-aggressive-domstorage-flushing'

/** A device with a camera and a printer, of which only the disk outlasts a crash. */
class Device {
  /** What no page has caught, over all starts. */
  readonly exceptions: Error[] = []
  private readonly profile = mkdtempSync(join(tmpdir(), 'zanvik-day-'))
  private browser: ReturnType<typeof ownBrowser> | undefined
  /** By this cookie the sandbox knows a tablet's databases, which a real one has on its disk. */
  private identity: Cookie[] = []

  async start() {
    this.browser = ownBrowser(this.profile, [...CAMERA, PROMPT_STORAGE])
    const context = await this.browser.connect()
    // Whether cookies outlast a crash is chance: here they never do.
    await context.clearCookies()
    await context.addCookies(this.identity)
    context.setDefaultTimeout(60_000)
    context.on('weberror', exception => this.exceptions.push(exception.error()))
    const nextSheet = await watchPrinter(context)
    const page = await context.newPage()
    await page.setViewportSize({ width: 1280, height: 800 })
    // Without a graphics card a turning wheel costs as much as the work.
    await page.emulateMedia({ reducedMotion: 'reduce' })
    return { page, nextSheet }
  }

  async kill(page: Page) {
    this.identity = (await page.context().cookies()).filter(({ name }) => name === 'tablet')
    await this.browser?.kill()
  }

  async throwAway() {
    await this.browser?.kill()
    rmSync(this.profile, { recursive: true, force: true, maxRetries: 3 })
  }
}

export type Desk = Awaited<ReturnType<Device['start']>>

export const test = withSandbox.extend<{ device: Device }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from this pattern what a fixture needs.
  device: async ({}, use) => {
    const device = new Device()
    await use(device)
    await device.throwAway()
  },
})
