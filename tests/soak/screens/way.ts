import { servedFolders } from '../../../tools/servedFolders'
import { configurationWith } from '../../registration/steps'
import { enterHost, logIn, reachLauncher } from '../../steps'
import type { Way } from '../way'
import { Doctor, LOGIN } from './doctor'

/** Milliseconds between two runs of an open page: pushes and downloads fall between any two things that are done. */
const SYNC_INTERVAL = 2500

/** `built` is the folder of the app's builds. */
export const throughScreens = (built: string, isTablet: boolean): Way => ({
  isTablet,
  served: {
    ...servedFolders(built),
    configuration: configurationWith({ 'offline-config.json': { schedulerInterval: SYNC_INTERVAL } }, 'home'),
  },
  async setUp(browser) {
    const page = await browser.openPage()
    if (isTablet) await enterHost(page)
    await logIn(page, ...LOGIN)
    await reachLauncher(page)
  },
  keepsOwnTime: true,
  mostTurnsInALife: 3,
  killedBetween: [4, 12],
  betweenRuns: SYNC_INTERVAL,
  staff: (seed, ledger, hospital) => new Doctor(seed, ledger, hospital),
})
