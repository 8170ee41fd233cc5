/*
 * Shows the observations of a dashboard section and, where there is more to see, hands over what
 * its title opens. That content puts a pivot table and a graph above the observations, drawn from
 * the section's expanded configuration. The section itself and the details share the same
 * observation control, with different settings.
 */
import type { Titled } from '../../i18n/titleTranslate'
import { useAllOf, useTitle } from '../frame/titles'
import type { GraphInputs } from '../graph/graphController'
import { ObservationGraph } from '../graph/ObservationGraph'
import { PivotTable } from '../pivotTable/PivotTable'
import type { PivotConfig } from '../pivotTable/pivotTableService'
import type { ObservationConfig, ObservationInputs } from './observationController'
import { ZanvikObservation } from './ZanvikObservation'

interface Section extends Titled {
  readonly expandedViewConfig?: ObservationConfig & {
    readonly pivotTable?: PivotConfig
    readonly observationGraph?: GraphInputs['params']
  }
}

type DetailsInputs = Pick<ObservationInputs, 'patient' | 'obsIgnoreList'> & { section: Section }

function AllObservationDetails({ patient, section, obsIgnoreList }: DetailsInputs) {
  const title = useTitle(section)
  // The observations in the details follow this configuration, not the one the dashboard passes
  // in. Without it, the table and the graph get undefined settings.
  const config = section.expandedViewConfig
  return (
    <>
      <PivotTable patientUuid={patient.uuid} config={config?.pivotTable} displayName={title} />
      <ObservationGraph patientUuid={patient.uuid} params={config?.observationGraph} />
      <ZanvikObservation {...{ patient, config, obsIgnoreList }} sectionTitle={title} />
    </>
  )
}

/** The observations of a dashboard's section. Where it has a table or a graph to add, its title opens them. */
export function ObservationSection({
  section,
  isOnDashboard,
  ...inputs
}: ObservationInputs & { section?: Section; isOnDashboard?: boolean }) {
  const title = useAllOf(useTitle(section))
  const { pivotTable, observationGraph } = section?.expandedViewConfig ?? {}
  // An expanded configuration with neither table nor graph is not enough, and outside a dashboard
  // nothing opens.
  const hasMore = section && isOnDashboard && (pivotTable || observationGraph)
  const { patient, obsIgnoreList } = inputs
  // With undefined here, the control below gets no details to offer.
  const details = hasMore
    ? { title, content: <AllObservationDetails {...{ patient, section, obsIgnoreList }} /> }
    : undefined
  return <ZanvikObservation {...inputs} details={details} />
}
