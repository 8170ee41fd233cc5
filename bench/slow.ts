/**
 * A browser on a machine of a fifth of the speed: the whole browser, workers included, is stopped and continued in turns,
 * running 4 of every 20 ms. The browser's own throttling leaves workers alone.
 */
import { Worker } from 'node:worker_threads'
import { type Browser, chromium } from '@playwright/test'
import { findChromium, QUIET } from '../tools/chromium'

/** Runs beside the measurement so that its own work does not disturb the turns. */
const TURNS = `
const { workerData } = require('node:worker_threads')
const { group, flag } = workerData
const pause = new Int32Array(new SharedArrayBuffer(4))
const tell = signal => { try { process.kill(-group, signal) } catch { Atomics.store(flag, 0, 2) } }
while (Atomics.load(flag, 0) !== 2) {
  if (Atomics.load(flag, 0) === 0) { Atomics.wait(flag, 0, 0); continue }
  tell('SIGSTOP')
  Atomics.wait(pause, 0, 0, 16)
  tell('SIGCONT')
  Atomics.wait(pause, 0, 0, 4)
}
`
const FULL_SPEED = 0
const SLOW = 1
const OVER = 2

export interface SlowBrowser {
  readonly browser: Browser
  /** Runs a part of the measurement at a fifth of the speed; everything else runs at full speed. */
  slowly<T>(part: () => Promise<T>): Promise<T>
}

export async function withSlowBrowser<T>(work: (slow: SlowBrowser) => Promise<T>): Promise<T> {
  const server = await chromium.launchServer({ executablePath: findChromium(), args: QUIET })
  const flag = new Int32Array(new SharedArrayBuffer(4))
  const set = (value: number) => {
    Atomics.store(flag, 0, value)
    Atomics.notify(flag, 0)
  }
  const turns = new Worker(TURNS, { eval: true, workerData: { group: server.process().pid, flag } })
  const slowly = async <R>(part: () => Promise<R>) => {
    set(SLOW)
    try {
      return await part()
    } finally {
      set(FULL_SPEED)
    }
  }
  try {
    return await work({ browser: await chromium.connect(server.wsEndpoint()), slowly })
  } finally {
    set(OVER)
    await new Promise(resolve => turns.once('exit', resolve))
    await server.close()
  }
}
