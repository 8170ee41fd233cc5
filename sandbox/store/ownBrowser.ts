import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { Readable, Writable } from 'node:stream'
import { chromium } from '@playwright/test'
import { FOR_SHORT_LIVES, findChromium, QUIET, UNSEEN_PARTS } from '../../tools/chromium'
import { DevToolsPipe, plainWindow } from './plainWindow'

/** Half of a start goes into parts of the window that no test looks at. */
const BARE = [
  '--no-startup-window',
  '--disable-gpu',
  '--disable-extensions',
  `--disable-features=${UNSEEN_PARTS.join()}`,
]

/**
 * A browser with its profile in this folder, for what befalls browsers on devices. Use either `connect` or
 * `openPlainWindow`.
 */
export function ownBrowser(profile: string, moreOptions: readonly string[] = []) {
  const options = [
    '--headless=new',
    '--no-sandbox',
    '--remote-debugging-port=0',
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    ...QUIET,
    FOR_SHORT_LIVES,
    ...BARE,
    ...moreOptions,
  ]
  // A killed browser leaves its temporary files: this way they go with the profile.
  const env = { ...process.env, TMPDIR: profile }
  const started = spawn(findChromium() ?? 'chromium', options, {
    env,
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  const [, , log, commands, answers] = started.stdio
  if (!log || !(commands instanceof Writable) || !(answers instanceof Readable))
    throw new Error('The browser has no pipes')
  const pipe = new DevToolsPipe(commands, answers)
  const ended = once(started, 'close')
  const listening = new Promise<string>(found => {
    createInterface(log).on('line', line => {
      const [, address] = /listening on (ws:\S+)/.exec(line) ?? []
      if (address) found(address)
    })
  })
  return {
    ended,
    async connect() {
      const [context] = (await chromium.connectOverCDP(await listening)).contexts()
      if (!context) throw new Error('The browser has no profile')
      return context
    },
    openPlainWindow: (address: string) => plainWindow(pipe, address),
    /** In good order: everything is on the disk afterwards. */
    async close() {
      void pipe.send('Browser.close', {})
      await ended
    },
    /** As a crash would: all its processes at once, with no time for anything. */
    async kill() {
      if (started.pid && started.signalCode === null && started.exitCode === null) process.kill(-started.pid, 'SIGKILL')
      await ended
    },
  }
}
