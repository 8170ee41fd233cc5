/*
 * Fills the patient bar above a visit with the tabs, the way back to the dashboard, the print
 * button and the consultation. Tabs are switched and closed directly on visitConfig, whose current
 * tab VisitController also reads. The other actions go through VisitHeaderController.
 */
import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import { PatientBar } from '../header/PatientBar'
import { ConsultationButtons, ControlPanelToggle, PrintButton } from '../header/parts'
import { TabStrip } from '../tabs/TabStrip'
import { VisitHeaderController } from './visitHeaderController'

interface Parts {
  controller: VisitHeaderController
}

export const VisitHeader = screen(
  VisitHeaderController,
  observer(({ controller }: Parts) => {
    const { patientContext, visitConfig } = controller.inputs
    const toDashboard = {
      title: useTranslate()('BACK_TO_PATIENT_DASHBOARD_KEY'),
      go: () => controller.gotoPatientDashboard(),
    }
    const tabs = (
      <TabStrip
        label="VISIT_MENU_KEY"
        config={visitConfig}
        onShow={tab => visitConfig.switchTab(tab)}
        onClose={tab => visitConfig.closeTab(tab)}
      />
    )
    // A click only announces the printing: print emits an event, and the VisitController that
    // listens for it prints the current tab.
    const tools = visitConfig.showPrint() && <PrintButton onClick={() => controller.print()} />
    return (
      <PatientBar patient={patientContext.patient} toDashboard={toDashboard} tabs={tabs} tools={tools}>
        {controller.offersConsultation && (
          <ConsultationButtons
            onOpen={() => controller.openConsultation()}
            onOpenBeside={() => controller.openConsultation({ inNewWindow: true })}
          />
        )}
        <ControlPanelToggle />
      </PatientBar>
    )
  }),
)
