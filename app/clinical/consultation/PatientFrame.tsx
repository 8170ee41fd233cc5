import { UIView } from '@uirouter/react'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useServices } from '../../common/page/screen'
import type { ClinicalServices } from '../clinicalServices'
import type { PanelInputs } from './controlPanel/controlPanelController'
import { PatientControlPanel } from './controlPanel/PatientControlPanel'

/** Milliseconds between two looks at whether the dashboard's sections have had their turn. */
const PAUSE = 250

/** While the clinician reads, a device gets ready for the forms that she will open next. */
function loadAhead({ offlineService, scripts, spinner }: ClinicalServices) {
  if (!offlineService.isOfflineApp()) return
  const load = () => Promise.allSettled([import('./observations/ObservationsBoard'), scripts.ready()])
  const timer = setInterval(() => {
    if (spinner.isWaiting) return
    clearInterval(timer)
    window.requestIdleCallback?.(load)
  }, PAUSE)
  return () => clearInterval(timer)
}

/** Stands around dashboard, boards and visit pages for as long as their consultation lives. */
export const PatientFrame = observer(({ consultationContext, patientContext, visitHistory }: PanelInputs) => {
  const services = useServices<ClinicalServices>()
  const { clinicalController, session } = services
  useEffect(() => loadAhead(services), [services])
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
