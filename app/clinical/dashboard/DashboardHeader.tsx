import { observer } from 'mobx-react-lite'
import { widget } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Button } from '../../common/ui/Button'
import { Menu } from '../../common/ui/Menu'
import { ContextButton } from '../header/ContextButton'
import { PatientBar } from '../header/PatientBar'
import { ControlPanelToggle, IconButton, PrintButton, SyncButtons } from '../header/parts'
import { RecentPatients } from '../recentPatients/RecentPatients'
import { TabStrip } from '../tabs/TabStrip'
import { DashboardHeaderController } from './dashboardHeaderController'

interface Parts {
  controller: DashboardHeaderController
}

const Prints = observer(({ controller }: Parts) => {
  const translate = useTranslate()
  if (!controller.inputs.dashboardConfig.showPrint()) return null
  if (!controller.quickPrints) return <PrintButton onClick={() => controller.printDashboard()} />
  return (
    <Menu
      label={translate('CLINICAL_PRINT_TRANSLATION_KEY')}
      sign="fa-print"
      className="quiet"
      accessKey={translate('CLINICAL_PRINT_ACCESS_KEY')}
    >
      {controller.printList.map(({ label = '', shortcutKey, print }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and two prints may have one label.
        <li key={place}>
          <button type="button" accessKey={shortcutKey} onClick={print}>
            {translate(label)}
          </button>
        </li>
      ))}
    </Menu>
  )
})

const DashboardTabs = ({ controller }: Parts) =>
  controller.inputs.dashboardConfig.showTabs() && (
    <TabStrip
      label="DASHBOARD_MENU_KEY"
      config={controller.inputs.dashboardConfig}
      onShow={tab => controller.showDashboard(tab)}
      onClose={tab => controller.closeDashboard(tab)}
    />
  )

function Consultation({ controller }: Parts) {
  const translate = useTranslate()
  if (!controller.offersConsultation) return null
  const open = () => void controller.inputs.openConsultation?.()
  const openBeside = () => controller.openConsultationInNewTab()
  return (
    <>
      <Button kind="main" accessKey={translate('CONSULTATION_SHORTCUT_KEY')} onClick={open}>
        {translate('CONSULTATION_TAB_KEY')}
      </Button>
      {controller.hasOccasion && (
        <IconButton icon="fa-external-link" label={translate('OPEN_IN_NEW_WINDOW_KEY')} onClick={openBeside} />
      )}
    </>
  )
}

export const DashboardHeader = widget(
  DashboardHeaderController,
  observer(({ controller }: Parts) => {
    const { patientContext, dashboardConfig } = controller.inputs
    const tools = (
      <>
        <ContextButton />
        <Prints controller={controller} />
        <SyncButtons />
      </>
    )
    return (
      <PatientBar patient={patientContext.patient} tabs={<DashboardTabs controller={controller} />} tools={tools}>
        <RecentPatients patient={patientContext.patient} dashboardConfig={dashboardConfig} />
        <Consultation controller={controller} />
        <ControlPanelToggle />
      </PatientBar>
    )
  }),
)
