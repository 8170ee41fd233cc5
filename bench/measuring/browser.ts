import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium } from '@playwright/test'
import { PATIENCE } from '../../tests/expect'
import { findChromium, QUIET } from '../../tools/chromium'

/**
 * While a debugger is attached, as the driving tool is, each `new Error` makes Chromium read its script again to learn
 * the line: 100 ms at every page start, which no device pays. Noting the lines from the beginning costs a few.
 */
export const MEASURED = {
  executablePath: findChromium(),
  args: [...QUIET, '--js-flags=--no-enable-lazy-source-positions'],
}

/**
 * A browser with a new profile on the disk. A private window would keep its databases in memory, and flatter every
 * write.
 */
export async function withBrowser<T>(work: (profile: BrowserContext) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-profile-'))
  const profile = await chromium.launchPersistentContext(folder, MEASURED)
  profile.setDefaultTimeout(PATIENCE)
  try {
    return await work(profile)
  } finally {
    await profile.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
