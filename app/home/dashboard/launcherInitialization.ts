import { BrokenFile } from '../../common/util/brokenFile'
import type { HomeServices } from '../homeServices'

/** With a broken file the launcher opens without its links: its "Sync" is what brings the mended one. */
export async function launcherInitialization({
  appService,
  messagingService,
}: Pick<HomeServices, 'appService' | 'messagingService'>): Promise<void> {
  try {
    await appService.initApp('home')
  } catch (failure) {
    if (!(failure instanceof BrokenFile)) throw failure
    messagingService.showMessage('error', String(failure))
    await appService.initApp('home', {})
  }
}
