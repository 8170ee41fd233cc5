/**
 * Sections whose title opens the same control with more in it. All but the last read the first section of their type.
 */
import type { SectionInputs } from '../../common/displayControls/dashboard/DashboardWidget'
import { ZanvikDiagnosis } from '../../common/displayControls/diagnosis/ZanvikDiagnosis'
import { useAllOf, useTitle } from '../../common/displayControls/frame/titles'
import type { GraphInputs } from '../../common/displayControls/graph/graphController'
import { ObservationGraph } from '../../common/displayControls/graph/ObservationGraph'
import { InvestigationResults } from '../../common/displayControls/labResults/InvestigationResults'
import { PivotTable } from '../../common/displayControls/pivotTable/PivotTable'
import type { PivotConfig } from '../../common/displayControls/pivotTable/pivotTableService'
import { TreatmentData } from '../../common/displayControls/treatment/TreatmentData'
import { VisitsTable } from '../../common/displayControls/visits/VisitsTable'

export function Diagnoses({ dashboard, patient }: SectionInputs) {
  const config = dashboard.getSectionByType('diagnosis')
  const inputs = { config, patientUuid: patient.uuid }
  const details = { title: useTitle('ALL_DIAGNOSES_KEY'), content: <ZanvikDiagnosis {...inputs} hideTitle /> }
  return (
    <ZanvikDiagnosis {...inputs} details={details} showRuledOutDiagnoses={config.showRuledOutDiagnoses as boolean} />
  )
}

export function LabOrders({ dashboard, section, patient: { uuid: patientUuid } }: SectionInputs) {
  const { dashboardConfig, expandedViewConfig } = dashboard.getSectionByType('labOrders')
  const content = (
    <>
      <InvestigationResults params={{ ...expandedViewConfig, patientUuid }} />
      <ObservationGraph
        params={expandedViewConfig?.observationGraph as GraphInputs['params']}
        patientUuid={patientUuid}
      />
    </>
  )
  return (
    <InvestigationResults
      title={useTitle(section)}
      details={{ title: useTitle('ALL_LAB_RESULTS_KEY'), content }}
      params={{ ...dashboardConfig, patientUuid }}
    />
  )
}

export function Treatment({ dashboard, section, patient: { uuid: patientUuid } }: SectionInputs) {
  const { dashboardConfig, expandedViewConfig } = dashboard.getSectionByType('treatment')
  const details = {
    title: useTitle('TREATMENTS_SUMMARY_PRESCRIPTION_KEY'),
    content: <TreatmentData params={{ ...expandedViewConfig, patientUuid }} />,
  }
  return (
    <TreatmentData
      id="dashboard-treatments"
      title={useTitle(section)}
      details={details}
      params={{ ...dashboardConfig, patientUuid }}
    />
  )
}

export function Visits({ dashboard, section, patient }: SectionInputs) {
  const first = dashboard.getSectionByType('visits')
  const details = {
    title: useAllOf(useTitle(first)),
    content: (
      <VisitsTable title="" patientUuid={patient.uuid} params={{ maximumNoOfVisits: Number.POSITIVE_INFINITY }} />
    ),
  }
  return (
    <VisitsTable
      title={useTitle(section)}
      details={details}
      patientUuid={patient.uuid}
      params={first.dashboardConfig}
    />
  )
}

export function FlowSheet({ section, patient }: SectionInputs) {
  const title = useTitle(section)
  const config: PivotConfig | undefined = section.dashboardConfig
  const all = (section.allFlowSheetDetails as PivotConfig | undefined) ?? config
  const details = { title, content: <PivotTable patientUuid={patient.uuid} config={all} displayName={all?.label} /> }
  const heading = [...new Set([title, config?.label])].filter(Boolean).join(': ')
  return (
    <PivotTable
      patientUuid={patient.uuid}
      config={config}
      displayName={heading}
      details={details}
      rotateInPrint={Boolean(section.rotateInPrint)}
    />
  )
}
