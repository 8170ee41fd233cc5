import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium } from '@playwright/test'
import { findChromium, QUIET } from '../tools/chromium'

/** A browser with a new profile on the disk. A private window would keep its databases in memory, and flatter every write. */
export async function withBrowser<T>(work: (profile: BrowserContext) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-profile-'))
  const profile = await chromium.launchPersistentContext(folder, { executablePath: findChromium(), args: QUIET })
  try {
    return await work(profile)
  } finally {
    await profile.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
