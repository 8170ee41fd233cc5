import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'

import '../common/ui/look.css'
import { AppUpdatePopup } from '../common/uiHelper/appUpdate'
import { uiHelperServices } from '../common/uiHelper/uiHelperServices'
import type { HomeServices } from './homeServices'
import { homeStrategies } from './homeStrategies'
import { states } from './states'

const page = createPage<HomeServices>(pageServices, runtimeServices, uiHelperServices, storeServices, syncServices, homeStrategies)

void startModule(page, { app: 'home', states, otherwise: '/dashboard', Dialogs: AppUpdatePopup })
