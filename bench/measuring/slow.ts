/**
 * A browser on a machine of a fifth of the speed: the whole browser, workers included, is stopped and continued in
 * turns, running 4 of every 20 ms. The browser's own throttling leaves workers alone.
 */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { type BrowserContext, chromium, type Page, type ViewportSize } from '@playwright/test'
import { PATIENCE } from '../../tests/expect'
import { limitAnswers, MEASURED, withBrowser } from './browser'
import { sized } from './size'

/** Runs beside the measurement so that its own work does not disturb the turns. */
const TURNS = `
const { workerData } = require('node:worker_threads')
const { group, flag, stopped } = workerData
const pause = new Int32Array(new SharedArrayBuffer(4))
const tell = signal => { try { process.kill(-group, signal) } catch { Atomics.store(flag, 0, 2) } }
while (Atomics.load(flag, 0) !== 2) {
  if (Atomics.load(flag, 0) === 0) { Atomics.wait(flag, 0, 0); continue }
  tell('SIGSTOP')
  Atomics.wait(pause, 0, 0, stopped)
  tell('SIGCONT')
  Atomics.wait(pause, 0, 0, 20 - stopped)
}
`
/** Of every 20 ms. */
const STOPPED = sized(16, 2)
const FULL_SPEED = 0
const SLOW = 1
const OVER = 2

/** Runs a part of the measurement at a fifth of the speed; everything else runs at full speed. */
export type Slowly = <T>(part: () => Promise<T>) => Promise<T>

interface SlowBrowser {
  newPage(viewport: ViewportSize): Promise<Page>
  readonly slowly: Slowly
}

function leadsGroup(id: number): boolean {
  try {
    return process.kill(-id, 0)
  } catch {
    return false
  }
}

/** `group` is the browser's first process, which leads all its others. */
export async function withTurns<T>(group: number | undefined, work: (slowly: Slowly) => Promise<T>): Promise<T> {
  if (!group) throw new Error('The browser has no process to slow down')
  if (!leadsGroup(group)) throw new Error('This browser cannot be slowed down: another process leads its group')
  const flag = new Int32Array(new SharedArrayBuffer(4))
  const set = (value: number) => {
    Atomics.store(flag, 0, value)
    Atomics.notify(flag, 0)
  }
  const turns = new Worker(TURNS, { eval: true, workerData: { group, flag, stopped: STOPPED } })
  // The turns end by themselves when the browser has gone.
  const ended = once(turns, 'exit')
  const slowly: Slowly = async part => {
    set(SLOW)
    try {
      return await part()
    } finally {
      set(FULL_SPEED)
    }
  }
  try {
    return await work(slowly)
  } finally {
    set(OVER)
    await ended
  }
}

export async function withSlowBrowser<T>(work: (slow: SlowBrowser) => Promise<T>): Promise<T> {
  const server = await chromium.launchServer(MEASURED)
  try {
    return await withTurns(server.process().pid, async slowly => {
      const browser = await chromium.connect(server.wsEndpoint())
      const newPage = async (viewport: ViewportSize) => {
        const page = await browser.newPage({ viewport })
        page.setDefaultTimeout(PATIENCE)
        limitAnswers(page)
        return page
      }
      return work({ newPage, slowly })
    })
  } finally {
    await server.close()
  }
}

/** The same with a profile on the disk, for what a device keeps from one start to the next. */
export const withSlowProfile = <T>(work: (profile: BrowserContext, slowly: Slowly) => Promise<T>): Promise<T> =>
  withBrowser(async profile => {
    const session = await profile.browser()?.newBrowserCDPSession()
    const processes = await session?.send('SystemInfo.getProcessInfo')
    return withTurns(processes?.processInfo.find(({ type }) => type === 'browser')?.id, slowly => work(profile, slowly))
  })
