import type { SectionViews } from '../../common/displayControls/dashboard/DashboardWidget'
import { PatientProfile } from '../../common/displayControls/patient/PatientProfile'
import { DiseaseTemplateSection } from './diseaseTemplate/DiseaseTemplateSection'

/**
 * What each type of section shows, on the screen and in print. A section with `isObservation` has the view
 * "observationSection", whatever its type.
 */
export const dashboardSections: SectionViews = {
  diseaseTemplate: DiseaseTemplateSection,
  patientInformation: ({ patient, visitSummary, section }) => (
    <PatientProfile patientUuid={patient.uuid} visitUuid={visitSummary?.uuid} config={section} />
  ),
}
