import { observer } from 'mobx-react-lite'
import { NotShown } from '../../page/load/Loaded'
import { widget } from '../../page/screen'
import { ControlFrame } from '../frame/ControlFrame'
import { useTitle } from '../frame/titles'
import { TreatmentChart } from './TreatmentChart'
import { TreatmentTable } from './TreatmentTable'
import { TreatmentController } from './treatmentController'
import './treatment.css'

/** A patient's drug orders as a list and, during a stay in hospital, as a chart. */
export const TreatmentData = widget(
  TreatmentController,
  observer(({ controller }: { controller: TreatmentController }) => {
    const { treatments, settings, inputs } = controller
    const heading = useTitle(settings.translationKey ? settings : '')
    if (controller.isOfNoUse) return null
    return (
      <ControlFrame
        id={inputs.id}
        title={inputs.title || heading}
        details={inputs.details}
        load={treatments}
        empty="NO_TREATMENTS_MESSAGE"
        latestVisits={settings.visitUuids?.length ? undefined : settings.numberOfVisits}
      >
        {({ sections, schedule }) => (
          <>
            {settings.showListView && inputs.title && heading && heading !== inputs.title && (
              <h3 className="part">{heading}</h3>
            )}
            {settings.showListView && <TreatmentTable drugOrderSections={sections} params={settings} />}
            {schedule ? (
              <TreatmentChart schedule={schedule} isOfOneVisit={controller.isOfOneVisit} />
            ) : (
              controller.lacksChart && <NotShown state="notOnDevice" />
            )}
          </>
        )}
      </ControlFrame>
    )
  }),
)
