import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { chromium } from '@playwright/test'
import { findChromium, QUIET } from '../../tools/chromium'

/** Half of a start goes into parts of the window that no test looks at. */
const BARE = [
  '--no-startup-window',
  '--disable-gpu',
  '--disable-extensions',
  '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,InitialWebUI,SpareRendererForSitePerProcess,PreloadTopChromeWebUI,OptimizationHints',
]

/** A browser with its profile in this folder, which can be ended as a crash would: all its processes at once, with no time for anything. */
export async function killableBrowser(profile: string) {
  const options = ['--headless=new', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${profile}`, ...QUIET, ...BARE]
  // A killed browser leaves its temporary files: this way they go with the profile.
  const env = { ...process.env, TMPDIR: profile }
  const started = spawn(findChromium() ?? 'chromium', options, { env, detached: true, stdio: ['ignore', 'ignore', 'pipe'] })
  let isKilled = false
  const killAll = () => {
    if (started.pid && !isKilled && started.exitCode === null) process.kill(-started.pid, 'SIGKILL')
    isKilled = true
    process.off('exit', killAll)
  }
  process.on('exit', killAll)
  const ended = once(started, 'close')
  const address = await new Promise<string>((found, failed) => {
    createInterface(started.stderr).on('line', line => {
      const [, url] = /listening on (ws:\S+)/.exec(line) ?? []
      if (url) found(url)
    })
    ended.then(() => failed(new Error('The browser ended before it could be used')), failed)
  })
  const [context] = (await chromium.connectOverCDP(address, { noDefaults: true })).contexts()
  if (!context) throw new Error('The browser has no profile')
  const kill = async () => {
    killAll()
    await ended
  }
  return { context, kill, isKilled: () => isKilled }
}

export type KillableBrowser = Awaited<ReturnType<typeof killableBrowser>>
