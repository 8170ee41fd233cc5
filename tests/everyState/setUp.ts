/** The way from a new device to its launcher, past the screens that no address brings back. */
import { expect } from '@playwright/test'
import { enterHost, logIn, reachLauncher } from '../steps'
import type { Tour } from './tour'

const WAITING = 'Offline content is being synced'

/** Each screen stays for as long as the answer that it waits for is kept back. */
export async function tourSetUp(tour: Tour): Promise<void> {
  const { page, sandbox, build, root } = tour
  const [install, answer, download] = ['/service-worker.js', '*/globalproperty', '/event-log-service/*'].map(request =>
    sandbox.server.faults.hold(request),
  )
  const lookAt = async (place: string, text: string) => {
    await expect(page.getByText(text)).toBeVisible({ timeout: 120_000 })
    await tour.lookAt(place, { withAxe: true })
  }
  await page.goto(`${root}index.html`)
  await lookAt('the first page', build === 'tablet' ? 'Hostname / IP Address' : WAITING)
  install?.()
  if (build === 'tablet') await enterHost(page)
  await expect(page).toHaveURL(/offline\/index.html/)
  await lookAt('the set-up', WAITING)
  answer?.()
  await logIn(page, 'doctor', 'Doctor123')
  await lookAt('the first download', 'Syncing...')
  download?.()
  await lookAt('the end of the first download', 'Data Sync Complete')
  await reachLauncher(page)
}
