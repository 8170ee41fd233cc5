/** How long a clinician waits for "saved" in the browser app while the server hangs. */
import { Hono } from 'hono'
import { serveBuiltPage } from '../sandbox/builtPage'
import { withBrowser } from './browser'
import { p95, report } from './figures'

declare const measure: (count: number) => Promise<number[]>

const SAVES = 300

export async function run(): Promise<void> {
  const hanging = new Hono().all('*', () => new Promise<never>(() => {}))
  const { address, close } = await serveBuiltPage('bench/savePage', hanging)
  const times = await withBrowser(async profile => {
    const page = await profile.newPage()
    await page.goto(address)
    return page.evaluate(count => measure(count), SAVES)
  })
  report('p95', p95(times), 'ms')
  await close()
}
