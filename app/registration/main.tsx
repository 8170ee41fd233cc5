import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { warmUpStore } from '../common/offline/store/warmUpStore'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import { deskStrategies } from '../common/strategies/device/deskStrategies'
import '../common/ui/look.css'
import { AppUpdatePopup } from '../common/uiHelper/appUpdate'
import { uiHelperServices } from '../common/uiHelper/uiHelperServices'
import { Constants } from './constants'
import './registration.css'
import { type RegistrationServices, registrationServices } from './registrationServices'
import { pageStart } from './start/pageStart'
import { states } from './states'

const page = createPage<RegistrationServices>(
  pageServices,
  runtimeServices,
  uiHelperServices,
  storeServices,
  syncServices,
  deskStrategies,
  registrationServices,
)

warmUpStore(page.services)
pageStart(page.services)
void startModule(page, { app: 'registration', states, otherwise: Constants.patientSearchURL, Dialogs: AppUpdatePopup })
