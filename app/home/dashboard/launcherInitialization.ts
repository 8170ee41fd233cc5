import { BrokenFile } from '../../common/util/brokenFile'
import type { HomeServices } from '../homeServices'

/**
 * With a broken file the launcher opens without its links: its "Sync" is what brings the mended one. Answers what the
 * person has been told of that file.
 */
export async function launcherInitialization({
  appService,
  messagingService,
}: Pick<HomeServices, 'appService' | 'messagingService'>): Promise<string | undefined> {
  try {
    await appService.initApp('home')
    return undefined
  } catch (failure) {
    if (!(failure instanceof BrokenFile)) throw failure
    messagingService.showMessage('error', String(failure))
    await appService.initApp('home', {})
    return String(failure)
  }
}
