/**
 * How long a clinician waits for "saved" in the browser app while the server hangs, also where the patient has been in care
 * for many years.
 */
import { Hono } from 'hono'
import { serveBuiltPage } from '../../sandbox/builtPage'
import { V1 } from '../../sandbox/server/http/paths'
import { withBrowser } from '../measuring/browser'
import { median, p95, report } from '../measuring/figures'
import { sized } from '../measuring/size'
import type { SavePage } from './savePage/main'

declare const savePage: SavePage

const SAVES = sized(300, 4)
/** Ten years of long-term care. */
const VISITS = sized(120, 6)
const PRESCRIPTIONS = sized(20, 2)

export async function run(): Promise<void> {
  const hanging = new Hono().get(`${V1}/patient/:uuid`, request => request.json({ uuid: request.req.param('uuid') }))
  const posted = new Promise<void>(arrived => {
    hanging.all('*', ({ req }) => {
      if (req.method === 'POST' && req.path.endsWith('/zanvikencounter')) arrived()
      return new Promise<never>(() => {})
    })
  })
  const { address, close } = await serveBuiltPage('bench/offline/savePage', hanging)
  try {
    const { times, saves, reads } = await withBrowser(async profile => {
      const page = await profile.newPage()
      await page.goto(address)
      const pushEnded = page
        .evaluate(() => savePage.saveAndPush())
        .then(() => Promise.reject(new Error('The push did not wait for the server')))
      await Promise.race([posted, pushEnded])
      const measured = await Promise.race([page.evaluate(count => savePage.measure(count), SAVES), pushEnded])
      // A page that is loaded afresh finds only what has left the memory of the last one.
      await page.reload()
      await page.evaluate(saved => savePage.check(saved), measured.saved)
      const longTerm = [VISITS, PRESCRIPTIONS] as const
      return { times: measured.times, ...(await page.evaluate(all => savePage.measureLongTermCare(...all), longTerm)) }
    })
    report('p95', p95(times), 'ms')
    report('median', median(times), 'ms')
    report(`save after ${VISITS} visits`, median(saves), 'ms')
    report(`reading what is taken after ${VISITS} visits`, median(reads), 'ms')
  } finally {
    await close()
  }
}
