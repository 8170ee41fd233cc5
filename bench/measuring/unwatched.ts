/**
 * A slow browser in which only the app is at work. The driving tool holds every worker up until it has looked at it, and
 * hears of each request: under its eyes a page that needs the store stands up to 0.4 s later, which no device pays.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import { pause } from '../../app/common/util/calls/pause'
import { findChromium, QUIET } from '../../tools/chromium'
import { withTurns } from './slow'

const WINDOWS = [
  '--headless=new',
  '--no-sandbox',
  '--window-size=1280,720',
  '--remote-debugging-port=0',
  // Else a new window may be given the process of a closed one, with all that this had read.
  '--disable-features=TrackEmptyRendererProcessesForReuse',
]

interface Unwatched {
  /** Lets the tool drive a window, for what has to be done before, and sends it away again. */
  drive(work: (page: Page) => Promise<unknown>): Promise<void>
  /** Opens a new window. Once that is there, the browser is slow until the work is done. */
  open<T>(address: string, work: () => Promise<T>): Promise<T>
}

/** In milliseconds. */
export const SETTLING = 400

async function portOf(profile: string): Promise<string> {
  const file = join(profile, 'DevToolsActivePort')
  while (!existsSync(file) || !readFileSync(file, 'utf8').includes('\n')) await pause(50)
  return readFileSync(file, 'utf8').split('\n')[0] ?? ''
}

export async function withUnwatchedBrowser(work: (browser: Unwatched) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'zanvik-profile-'))
  const browser = spawn(
    findChromium() ?? 'chromium',
    [...QUIET, ...WINDOWS, `--user-data-dir=${folder}`, 'about:blank'],
    { detached: true, stdio: 'ignore' },
  )
  const ended = new Promise(done => browser.on('exit', done))
  try {
    const tools = `http://127.0.0.1:${await portOf(folder)}`
    await withTurns(browser.pid, slowly =>
      work({
        async drive(inPage) {
          const tool = await chromium.connectOverCDP(tools)
          const page = await tool.contexts()[0]?.newPage()
          if (page) await inPage(page)
          await page?.close()
          await tool.close()
        },
        async open(address, inWindow) {
          const answer = await fetch(`${tools}/json/new?${encodeURIComponent(address)}`, { method: 'PUT' })
          const { id } = (await answer.json()) as { readonly id: string }
          await pause(SETTLING)
          const result = await slowly(inWindow)
          await pause(SETTLING)
          await fetch(`${tools}/json/close/${id}`)
          return result
        },
      }),
    )
  } finally {
    browser.kill()
    await ended
    // Its other processes write for a moment longer.
    await rm(folder, { recursive: true, force: true, maxRetries: 10 })
  }
}
