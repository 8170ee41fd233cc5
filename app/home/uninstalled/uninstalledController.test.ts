/*
 * Checks that a confirmed removal is carried out only within a minute. The dashboard controller
 * confirms it, the clock moves by the case's offset, and the page opens: 2,000 ms lies within 0 to
 * 60,000, an hour either way does not.
 */
import { expect, it, vi } from 'vitest'
import { aDevice } from '../../../tests/device/testDevice'
import { PWAUtils } from '../../common/util/pwaUtils'
import { DashboardController } from '../dashboard/dashboardController'
import type { HomeServices } from '../homeServices'
import { UninstalledController } from './uninstalledController'

it.each([
  ['at once', 2000, 1],
  ['an hour later, because Back was pressed while it loaded', 3_600_000, 0],
  ['under a clock that was set back', -3_600_000, 0],
])('a confirmed removal whose page opens %s', async (_, later, removals) => {
  const device = await aDevice({ time: new Date('2026-12-26T10:00:00Z') })
  const uninstall = vi.spyOn(PWAUtils, 'uninstall').mockResolvedValue()
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  new DashboardController(device.openPage<HomeServices>()).clearStorage()
  device.time = new Date(device.time.getTime() + later)
  // The first visit uses up the mark, so the second must remove nothing even while the minute
  // lasts.
  for (const _visit of ['first', 'second']) {
    const page = device.openPage<HomeServices>()
    new UninstalledController(page).start()
    // The removal begins with the same.
    await page.sessionService.endServerSession()
    page.router.dispose()
  }
  expect(uninstall).toHaveBeenCalledTimes(removals)
})
