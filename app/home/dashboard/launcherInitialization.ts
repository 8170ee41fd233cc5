import { BrokenFile } from '../../common/util/brokenFile'
import { diagnosticLog } from '../../common/util/diagnosticLog'
import type { HomeServices } from '../homeServices'

type Services = Pick<HomeServices, 'appService' | 'commonNames' | 'messagingService' | 'settingNames'>

/**
 * With a broken file the launcher opens without its links: its "Sync" is what brings the mended one. Answers what the
 * person has been told of that file.
 */
export async function launcherInitialization(services: Services): Promise<string | undefined> {
  const { appService, commonNames, messagingService, settingNames } = services
  try {
    // Side by side they take one look into the store.
    await Promise.all([appService.initApp('home'), checkInterval(services)])
    await settingNames.tellUnknown()
    settingNames.tellUnknownLater(async () => commonNames.known)
    return undefined
  } catch (failure) {
    if (!(failure instanceof BrokenFile)) throw failure
    messagingService.showMessage('error', String(failure))
    await appService.initApp('home', {})
    return String(failure)
  }
}

/** The synchronisation took the interval when its file came. Here people are told what is wrong with it. */
async function checkInterval({ appService, messagingService }: Services): Promise<void> {
  try {
    await appService.loadConfig('offline-config.json')
  } catch (failure) {
    if (failure instanceof BrokenFile) messagingService.showMessage('error', String(failure))
    else diagnosticLog('The usual interval holds', failure)
  }
}
