import { UIView } from '@uirouter/react'
import { observer } from 'mobx-react-lite'
import { useDeferredValue } from 'react'
import { screen } from '../../common/page/screen'
import { NothingSetUp } from '../start/NothingSetUp'
import { DashboardSections } from './DashboardSections'
import { PatientDashboardController } from './patientDashboardController'

export const PatientDashboard = screen(
  PatientDashboardController,
  observer(({ controller }: { controller: PatientDashboardController }) => {
    const { inputs } = controller
    // The head, with the patient's name, is painted first.
    const shown = useDeferredValue(controller.shown)
    return (
      <>
        {shown && controller.stateChange() && (
          <main key={inputs.dashboardConfig.tabs.indexOf(shown.tab)}>
            <DashboardSections shown={shown} />
          </main>
        )}
        {!inputs.dashboardConfig.currentTab && controller.stateChange() && (
          <main>
            <NothingSetUp />
          </main>
        )}
        <UIView name="consultation-content" />
      </>
    )
  }),
)
