import type { ComponentType } from 'react'
import { PatientProfile } from '../../common/displayControls/patient/PatientProfile'
import type { PatientDisplayRecord } from '../../common/domain/patient/patientMapper'
import type { VisitSummary } from '../../common/uiHelper/display/visitSummary'
import type { VisitSection } from '../tabs/visitTabConfig'

/** What the view of a visit's section is given. */
export interface VisitSectionInputs {
  readonly section: VisitSection
  /** The section's, with `visitUuids` and `patientUuid`. */
  readonly config: VisitSection['config']
  /** The section's, translated. */
  readonly title: string
  readonly patient: PatientDisplayRecord
  readonly visitUuid: string
  readonly visitSummary?: VisitSummary
  readonly isBeingPrinted: boolean
}

/** What each type of section shows on a visit's page, on the screen and in print. */
export const visitSections: Readonly<Record<string, ComponentType<VisitSectionInputs>>> = {
  patientInformation: ({ patient, visitSummary, config }) => (
    <PatientProfile patientUuid={patient.uuid} visitUuid={visitSummary?.uuid} config={config} />
  ),
}
