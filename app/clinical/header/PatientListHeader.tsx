import { logOut } from '../../common/auth/leaving/logOut'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Menu } from '../../common/ui/Menu'
import { Bar } from '../../common/ui/page'
import { ZkBackLinks } from '../../common/uiHelper/leaving/BackLinks'
import type { ClinicalServices } from '../clinicalServices'
import type { PatientContext } from '../start/patientInitialization'
import { ContextButton } from './ContextButton'
import { PatientBar } from './PatientBar'
import { PageNotices, SyncButtons } from './parts'

/** Below a first screen that can't be opened, as for want of a right: the next person here would meet the same. */
export function LogOutButton() {
  const services = useServices<ClinicalServices>()
  return <Button onClick={() => void logOut(services)}>{useTranslate()('HEADER_LABEL_LOGOUT_KEY')}</Button>
}

/** The online client has no launcher, where these would be. */
function AccountMenu() {
  const services = useServices<ClinicalServices>()
  const translate = useTranslate()
  return (
    <Menu label={translate('USER_MENU_KEY')} icon="fa-user-circle">
      <li>
        <span>{services.session.currentUser?.username}</span>
      </li>
      <li>
        <a href="../home/index.html#/changePassword">{translate('CHANGE_PASSWORD')}</a>
      </li>
      <li>
        <button type="button" onClick={() => void logOut(services)}>
          {translate('HEADER_LABEL_LOGOUT_KEY')}
        </button>
      </li>
    </Menu>
  )
}

/** The head of the patient list, and of those of a patient's screens that have no tabs. */
export function PatientListHeader({ patientContext }: { patientContext?: PatientContext }) {
  const { navigation, offlineService } = useServices<ClinicalServices>()
  const translate = useTranslate()
  const hasLauncher = offlineService.isOfflineApp()
  const toDashboard = {
    title: translate('BACK_TO_PATIENT_DASHBOARD_KEY'),
    go: () => navigation.go('patient.dashboard.show'),
  }
  const tools = (
    <>
      <ContextButton />
      <SyncButtons />
    </>
  )
  if (patientContext) return <PatientBar patient={patientContext.patient} toDashboard={toDashboard} tools={tools} />
  return (
    <>
      <Bar title={translate('PATIENTS_KEY')} start={hasLauncher && <ZkBackLinks />}>
        {tools}
        {!hasLauncher && <AccountMenu />}
      </Bar>
      <PageNotices />
    </>
  )
}
