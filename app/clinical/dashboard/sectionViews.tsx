import { CustomDisplayControl } from '../../common/displayControls/custom/CustomDisplayControl'
import type { SectionViews } from '../../common/displayControls/dashboard/DashboardWidget'
import { ZkDocuments } from '../../common/displayControls/documents/ZkDocuments'
import { ObsToObsFlowSheet } from '../../common/displayControls/flowSheet/ObsToObsFlowSheet'
import { FormsTable } from '../../common/displayControls/forms/FormsTable'
import { useTitle } from '../../common/displayControls/frame/titles'
import { ObservationGraph } from '../../common/displayControls/graph/ObservationGraph'
import { NavigationLinks } from '../../common/displayControls/navigationLinks/NavigationLinks'
import { ObservationSection } from '../../common/displayControls/observation/ObservationSection'
import { OrdersControl } from '../../common/displayControls/orders/OrdersControl'
import { PacsOrders } from '../../common/displayControls/orders/PacsOrders'
import { PatientProfile } from '../../common/displayControls/patient/PatientProfile'
import { ChronicTreatmentChart } from '../../common/displayControls/regimen/ChronicTreatmentChart'
import { DrugOrderDetails } from '../../common/displayControls/regimen/DrugOrderDetails'
import { AdmissionDetails } from '../../common/displayControls/visits/AdmissionDetails'
import { Disposition } from '../../common/displayControls/visits/Disposition'
import { useServices } from '../../common/page/screen'
import type { ClinicalServices } from '../clinicalServices'
import { ProgramsSection } from '../programs/ProgramsSection'
import type { dashboardSectionKeys } from '../settings/sectionKinds'
import { DiseaseTemplateSection } from './diseaseTemplate/DiseaseTemplateSection'
import { Diagnoses, FlowSheet, LabOrders, Treatment, Visits } from './sectionsWithDialogs'

/**
 * What each type of section shows, on the screen and in print. A section with `isObservation` has the view
 * "observationSection", whatever its type.
 */
export const dashboardSections: SectionViews = {
  diseaseTemplate: DiseaseTemplateSection,
  programs: ProgramsSection,
  patientInformation: ({ patient, visitSummary, section }) => (
    <PatientProfile patientUuid={patient.uuid} visitUuid={visitSummary?.uuid} config={section} />
  ),
  observationSection: function Observations({ section, patient, enrollment }) {
    const obsIgnoreList = useServices<ClinicalServices>().clinicalAppConfigService.getObsIgnoreList()
    const inputs = { section, patient, enrollment, config: section.dashboardConfig, obsIgnoreList }
    return <ObservationSection {...inputs} sectionTitle={useTitle(section)} isOnDashboard />
  },
  diagnosis: Diagnoses,
  labOrders: LabOrders,
  treatment: Treatment,
  visits: Visits,
  flowSheet: FlowSheet,
  disposition: ({ section, patient }) => <Disposition params={section} patientUuid={patient.uuid} />,
  admissionDetails: ({ section, patient, visitSummary }) => (
    <AdmissionDetails params={section} patientUuid={patient.uuid} visitSummary={visitSummary} />
  ),
  drugOrderDetails: ({ section, patient, enrollment }) => <DrugOrderDetails {...{ section, patient, enrollment }} />,
  chronicTreatmentChart: ({ section, patient, enrollment }) => (
    <ChronicTreatmentChart {...{ section, patient, enrollment }} isOnDashboard />
  ),
  obsToObsFlowSheet: ({ section, patient, enrollment }) => (
    <ObsToObsFlowSheet {...{ section, patient, enrollment }} isOnDashboard />
  ),
  observationGraph: ({ section, patient }) => <ObservationGraph params={section} patientUuid={patient.uuid} />,
  forms: ({ section, patient }) => <FormsTable section={section} patient={patient} isOnDashboard />,
  pacsOrders: ({ section, patient }) => (
    <PacsOrders {...{ section, patient }} orderType={section.orderType} config={section.dashboardConfig} />
  ),
  ordersControl: ({ section, patient }) => (
    <OrdersControl
      {...{ section, patient }}
      orderType={section.orderType}
      config={section.dashboardConfig}
      isOnDashboard
    />
  ),
  radiology: ({ dashboard, patient }) => (
    <ZkDocuments patient={patient} config={dashboard.getSectionByType('radiology')} encounterType="RADIOLOGY" />
  ),
  navigationLinksControl: ({ section, patient, visitSummary }) => (
    <NavigationLinks params={section} linkParams={{ patientUuid: patient.uuid, visitUuid: visitSummary?.uuid }} />
  ),
  custom: ({ section, patient, enrollment }) => (
    <CustomDisplayControl config={section.config} {...{ patient, enrollment }} />
  ),
} satisfies Record<keyof typeof dashboardSectionKeys, SectionViews[string]>
