import '../common/ui/look.css'
import { runtimeServices } from '../common/appFramework/runtimeServices'
import { startModule } from '../common/appFramework/startModule'
import { storeServices } from '../common/offline/store/storeServices'
import { warmUpStore } from '../common/offline/store/warmUpStore'
import { syncServices } from '../common/offline/sync/syncServices'
import { createPage } from '../common/page/createPage'
import { pageServices } from '../common/page/services'
import { deviceStrategies } from '../common/strategies/device'
import { serverStrategies } from '../common/strategies/server'
import { AppUpdatePopup } from '../common/uiHelper/appUpdate'
import { uiHelperServices } from '../common/uiHelper/uiHelperServices'
import { setByServer } from '../common/util/dates/clock'
import { platform } from '../common/util/platform'
import './clinical.css'
import { type ClinicalServices, clinicalServices } from './clinicalServices'
import { LogOutButton } from './header/PatientListHeader'
import { prepareDashboard } from './start/prepareDashboard'
import { runBlock } from './start/runBlock'
import { FALLBACK_ROUTE, states } from './states'

const EVERYWHERE = [pageServices, runtimeServices, uiHelperServices, clinicalServices]
const CLINICAL = { app: 'clinical', states, otherwise: FALLBACK_ROUTE }

function startOnline() {
  const page = createPage<ClinicalServices>(...EVERYWHERE, serverStrategies)
  // All that is shown was dated by the server.
  page.services.http.onDatedAnswer = setByServer
  runBlock(page.services)
  prepareDashboard(page.services)
  // It has no launcher, where people log out.
  return startModule(page, { ...CLINICAL, wayOut: <LogOutButton /> })
}

function startOnDevice() {
  const page = createPage<ClinicalServices>(...EVERYWHERE, storeServices, syncServices, deviceStrategies)
  warmUpStore(page.services)
  runBlock(page.services)
  prepareDashboard(page.services)
  return startModule(page, { ...CLINICAL, Dialogs: AppUpdatePopup })
}

void (platform === 'web' ? startOnline() : startOnDevice())
