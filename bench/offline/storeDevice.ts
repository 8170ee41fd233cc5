import type { Page } from '@playwright/test'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { withBrowser } from '../measuring/browser'
import type { Device } from './storePage/main'

declare const device: Device

/** Does the work on the page in `storePage`, in a new browser app where somebody has logged in. */
export async function withStore(work: (page: Page) => Promise<void>): Promise<void> {
  const { address, close } = await serveBuiltPage('bench/offline/storePage')
  await withBrowser(async profile => {
    const page = await profile.newPage()
    await page.goto(address)
    await page.evaluate(() => device.logIn())
    await work(page)
  })
  await close()
}

/** Goes to a new page, as the app does, and opens the store there. Answers how long the opening took. */
export async function openOnNextPage(page: Page): Promise<number> {
  await page.goto(new URL(`?${Date.now()}`, page.url()).href)
  const { time, answer } = await page.evaluate(() => device.open())
  if (answer !== 'Zanvik') throw new Error('The patient database was not opened')
  return time
}
