import { state } from '../common/page/screen'
import { ChangePassword } from './changePassword/ChangePassword'
import type { HomeServices } from './homeServices'
import { LoginScreen } from './login/LoginScreen'
import { loginInitialization } from './login/loginInitialization'
import { CLINICAL_PAGE } from './pages'
import { step } from './step'

/** Without a launcher, whoever comes home is sent on: to the patients, or to the login first. */
function leadOn({ $zanvikCookieStore, constants, navigation }: HomeServices) {
  if ($zanvikCookieStore.get(constants.currentUser)) navigation.openPage(CLINICAL_PAGE, { replace: true })
  else void navigation.go('login', {}, { replace: true })
}

/** The home page of the online client, which keeps nothing on the device. */
export const onlineStates = [
  state({ name: 'dashboard', url: '/dashboard', resolve: [step('leadOn', null, leadOn)] }),
  state({ name: 'changePassword', url: '/changePassword', component: ChangePassword }),
  state({
    name: 'login',
    url: '/login?showLoginMessage&from',
    component: LoginScreen,
    resolve: [step('initialData', null, loginInitialization)],
  }),
]
