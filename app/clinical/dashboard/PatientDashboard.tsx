import { UIView } from '@uirouter/react'
import { observer } from 'mobx-react-lite'
import { screen } from '../../common/page/screen'
import { DashboardSections } from './DashboardSections'
import { PatientDashboardController } from './patientDashboardController'

export const PatientDashboard = screen(
  PatientDashboardController,
  observer(({ controller }: { controller: PatientDashboardController }) => {
    const { shown, inputs } = controller
    return (
      <>
        {shown && controller.stateChange() && (
          <main key={inputs.dashboardConfig.tabs.indexOf(shown.tab)}>
            <DashboardSections shown={shown} />
          </main>
        )}
        <UIView name="consultation-content" />
      </>
    )
  }),
)
