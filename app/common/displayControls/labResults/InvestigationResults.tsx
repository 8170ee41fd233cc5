/*
 * Shows the loaded lab results in a control frame, as a chart, a table or both, as the settings
 * say. One load feeds both: the chart takes the tabular form and the table the list of accessions.
 */
import { observer } from 'mobx-react-lite'
import { widget } from '../../page/screen'
import { ControlFrame } from '../frame/ControlFrame'
import { useTitle } from '../frame/titles'
import { InvestigationChart } from './InvestigationChart'
import { InvestigationTable } from './InvestigationTable'
import { LabResultsController } from './labResultsController'
import './labResults.css'

/** A patient's lab results. The table's heading heads the whole control unless that is given a title. */
export const InvestigationResults = widget(
  LabResultsController,
  observer(({ controller }: { controller: LabResultsController }) => {
    const { results, settings, inputs } = controller
    // The condition sits inside the argument because a hook must be called on each render. If the
    // inputs bring a title, that heads the control and this heading moves down to the table.
    const heading = useTitle(settings.title ? settings : null)
    return (
      <ControlFrame
        title={inputs.title ?? heading}
        details={inputs.details}
        load={results}
        above={inputs.remark && <p className="sentence soft">{inputs.remark}</p>}
        empty={settings.noLabOrdersMessage}
        latestVisits={controller.latestVisits}
      >
        {({ tabular, labAccessions }) => (
          <>
            {settings.showChart && <InvestigationChart accessions={tabular} />}
            {settings.showTable && inputs.title && heading && <h3 className="part">{heading}</h3>}
            {settings.showTable && <InvestigationTable accessions={labAccessions} params={settings} />}
          </>
        )}
      </ControlFrame>
    )
  }),
)
