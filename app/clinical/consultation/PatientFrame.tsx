import { UIView } from '@uirouter/react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useServices } from '../../common/page/screen'
import type { ClinicalServices } from '../clinicalServices'
import type { PanelInputs } from './controlPanel/controlPanelController'
import { PatientControlPanel } from './controlPanel/PatientControlPanel'

/** Stands around dashboard, boards and visit pages for as long as their consultation lives. */
export const PatientFrame = observer(({ consultationContext, patientContext, visitHistory }: PanelInputs) => {
  const { clinicalController, session } = useServices<ClinicalServices>()
  useEffect(() => consultationContext.reportTo(session), [consultationContext, session])
  return (
    <>
      <UIView name="dashboard-header" />
      <UIView name="dashboard-content" />
      {clinicalController.showControlPanel && (
        <PatientControlPanel {...{ consultationContext, patientContext, visitHistory }} />
      )}
    </>
  )
})
