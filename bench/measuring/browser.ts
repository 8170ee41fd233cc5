import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { PATIENCE } from '../../tests/expect'
import { findChromium, KNOWN_LINES, QUIET } from '../../tools/chromium'
import { sized } from './size'

export const MEASURED = {
  executablePath: findChromium(),
  args: [...QUIET, `--js-flags=${KNOWN_LINES}`],
}

/** In minutes. The longest work that a measurement gives its page takes two. */
const LONGEST_ANSWER = sized(10, 5)

/** Gives up a page that never answers. */
export function inTime<T>(answer: Promise<T>): Promise<T> {
  const giveUp = async () => {
    await setTimeout(LONGEST_ANSWER * 60_000, undefined, { ref: false })
    throw new Error(`The page has not answered within ${LONGEST_ANSWER} minutes`)
  }
  return Promise.race([answer, giveUp()])
}

/** The driving tool itself waits for ever for what a script of the page answers, as when a field has not taken a letter. */
export function limitAnswers(page: Page): void {
  const ask: (...asked: never[]) => Promise<unknown> = page.evaluate.bind(page)
  Object.assign(page, { evaluate: (...asked: never[]) => inTime(ask(...asked)) })
}

/**
 * A browser with a new profile on the disk. A private window would keep its databases in memory, and flatter every
 * write.
 */
export async function withBrowser<T>(work: (profile: BrowserContext) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-profile-'))
  const profile = await chromium.launchPersistentContext(folder, MEASURED)
  profile.setDefaultTimeout(PATIENCE)
  profile.on('page', limitAnswers)
  try {
    return await work(profile)
  } finally {
    await profile.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
