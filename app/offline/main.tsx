/*
 * Puts the setup page together from the shared groups of services and a logging service of its
 * own, then starts it with the setup states, /initScheduler being the address to fall back on.
 */
import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { warmUpStore } from '../common/offline/store/warmUpStore'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import { OfflineLoggingService } from '../common/strategies/device/platformUtilities'
import '../common/ui/look.css'
import type { SetupServices } from './setupServices'
import { states } from './states'

const page = createPage<SetupServices>(pageServices, runtimeServices, storeServices, syncServices, {
  offlineLoggingService: OfflineLoggingService,
})

// Nothing here waits for it: the module starts right after.
warmUpStore(page.services)
void startModule(page, { app: 'offline', states, otherwise: '/initScheduler' })
