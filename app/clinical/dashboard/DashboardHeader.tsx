import { observer } from 'mobx-react-lite'
import { widget } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { Menu } from '../../common/ui/Menu'
import { ContextButton } from '../header/ContextButton'
import { PatientBar } from '../header/PatientBar'
import { ConsultationButtons, ControlPanelToggle, PrintButton, SyncButtons } from '../header/parts'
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
          <button type="button" accessKey={shortcutKey && translate(shortcutKey)} onClick={print}>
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
  return (
    <ConsultationButtons
      accessKey={translate('CONSULTATION_SHORTCUT_KEY')}
      onOpen={() => void controller.inputs.openConsultation?.()}
      onOpenBeside={controller.hasOccasion ? () => controller.openConsultationInNewTab() : undefined}
    />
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
