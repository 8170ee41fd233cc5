import { asValue } from 'awilix'
import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { warmUpStore } from '../common/offline/store/warmUpStore'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import '../common/ui/look.css'
import { AppUpdatePopup } from '../common/uiHelper/appUpdate'
import { uiHelperServices } from '../common/uiHelper/uiHelperServices'
import { platform } from '../common/util/platform'
import { homeFileKinds } from './fileKinds'
import type { HomeServices } from './homeServices'
import { deviceStrategies, serverStrategies } from './homeStrategies'
import { onlineStates } from './onlineStates'
import { states } from './states'
import { UNINSTALL_CONFIRMED } from './uninstalled/uninstalledController'

const EVERYWHERE = [pageServices, runtimeServices, uiHelperServices, { fileKinds: asValue(homeFileKinds) }]
const HOME = { app: 'home', otherwise: '/dashboard' }

function startOnline() {
  return startModule(createPage<HomeServices>(...EVERYWHERE, serverStrategies), { ...HOME, states: onlineStates })
}

function startOnDevice() {
  const page = createPage<HomeServices>(...EVERYWHERE, storeServices, syncServices, deviceStrategies)
  // Files that are open cannot be removed.
  if (!page.services.pageStorage.getItem(UNINSTALL_CONFIRMED)) warmUpStore(page.services)
  return startModule(page, { ...HOME, states, Dialogs: AppUpdatePopup })
}

void (platform === 'web' ? startOnline() : startOnDevice())
