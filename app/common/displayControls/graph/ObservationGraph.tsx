/*
 * The controller's load supplies the settings and lines that the chart draws inside the control
 * frame. The frame also gets the concept names to look up and the text for a graph without points.
 */
import { observer } from 'mobx-react-lite'
import { widget } from '../../page/screen'
import { LineChart } from '../chart/LineChart'
import { ControlFrame } from '../frame/ControlFrame'
import { GraphController, type GraphInputs } from './graphController'

/**
 * With a visitUuid the frame is told no number of latest visits.
 */
const Graph = widget(
  GraphController,
  observer(({ controller: { concepts, title, graph, inputs } }: { controller: GraphController }) => (
    <ControlFrame
      title={title}
      load={graph}
      concepts={concepts}
      empty="GRAPH_NO_DATA_KEY"
      latestVisits={inputs.visitUuid ? undefined : inputs.params?.config?.numberOfVisits}
    >
      {({ config, lines }) => <LineChart config={config} lines={lines} title={title} />}
    </ControlFrame>
  )),
)

/** Numeric observations against time, age or another concept. Without settings it is nothing. */
export const ObservationGraph = (inputs: GraphInputs) => inputs.params && <Graph {...inputs} />
