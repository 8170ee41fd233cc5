import { openRecords } from '../common/offline/openRecords'
import { state } from '../common/page/screen'
import { ChangePassword } from './changePassword/ChangePassword'
import { Dashboard } from './dashboard/Dashboard'
import { launcherInitialization } from './dashboard/launcherInitialization'
import { ErrorLog } from './errorLog/ErrorLog'
import { LoginScreen } from './login/LoginScreen'
import { loginInitialization } from './login/loginInitialization'
import { INIT_SCHEDULER } from './pages'
import { step } from './step'
import { Uninstalled } from './uninstalled/Uninstalled'

const openDatabases = step('offlineDb', null, ({ offlineDbInitialization }) => offlineDbInitialization())

export const states = [
  state({
    name: 'dashboard',
    url: '/dashboard',
    component: Dashboard,
    resolve: [
      step('offlineDb', null, openRecords),
      step('initialize', 'offlineDb', services => services.spinner.forPromise(launcherInitialization(services))),
      step('webWorker', 'initialize', ({ syncWatch }) => syncWatch.keepSynchronised()),
    ],
  }),
  state({ name: 'changePassword', url: '/changePassword', component: ChangePassword }),
  state({
    name: 'login',
    url: '/login?showLoginMessage&from',
    component: LoginScreen,
    // It brings the login locations to the device.
    data: { retryAt: INIT_SCHEDULER },
    resolve: [
      step('initialData', null, loginInitialization),
      step('webWorker', 'initialData', ({ schedulerService }) => schedulerService.stopSync()),
    ],
  }),
  state({
    name: 'errorLog',
    url: '/errorLog',
    component: ErrorLog,
    resolve: [openDatabases, step('user', 'offlineDb', ({ sessionService }) => sessionService.loadCredentials())],
  }),
  state({ name: 'uninstalled', url: '/uninstalled', component: Uninstalled }),
]
