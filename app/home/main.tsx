import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage, type Registrations } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import '../common/ui/look.css'
import { AppUpdatePopup } from '../common/uiHelper/appUpdate'
import { uiHelperServices } from '../common/uiHelper/uiHelperServices'
import { platform } from '../common/util/platform'
import type { HomeServices } from './homeServices'
import { deviceStrategies, serverStrategies } from './homeStrategies'
import { onlineStates } from './onlineStates'
import { states } from './states'

const home = (...ofPlatform: readonly Registrations[]) => createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, ...ofPlatform)
const module = { app: 'home', otherwise: '/dashboard' }

if (platform === 'web') void startModule(home(serverStrategies), { ...module, states: onlineStates })
else void startModule(home(storeServices, syncServices, deviceStrategies), { ...module, states, Dialogs: AppUpdatePopup })
