/*
 * Maps each type of section to the control that shows it, and translates the common inputs into
 * the props which that control expects. VisitSections looks a type up here and renders the entry
 * as a component, so an entry may use hooks. The controls differ in how they take their heading:
 * some read it from their settings, some get it as a prop, and some get the section itself. The
 * satisfies clause ties the table to visitSectionKeys: a key there without an entry here, or the
 * reverse, does not compile.
 */
import type { ComponentType } from 'react'
import { CustomDisplayControl } from '../../common/displayControls/custom/CustomDisplayControl'
import { ZanvikDiagnosis } from '../../common/displayControls/diagnosis/ZanvikDiagnosis'
import { ZkDocuments } from '../../common/displayControls/documents/ZkDocuments'
import { ObservationGraph } from '../../common/displayControls/graph/ObservationGraph'
import { InvestigationResults } from '../../common/displayControls/labResults/InvestigationResults'
import { ZanvikObservation } from '../../common/displayControls/observation/ZanvikObservation'
import { OrdersControl } from '../../common/displayControls/orders/OrdersControl'
import { PacsOrders } from '../../common/displayControls/orders/PacsOrders'
import { PatientProfile } from '../../common/displayControls/patient/PatientProfile'
import { PivotTable } from '../../common/displayControls/pivotTable/PivotTable'
import { TreatmentData } from '../../common/displayControls/treatment/TreatmentData'
import { AdmissionDetails } from '../../common/displayControls/visits/AdmissionDetails'
import { Disposition } from '../../common/displayControls/visits/Disposition'
import type { PatientDisplayRecord } from '../../common/domain/patient/patientMapper'
import { useServices } from '../../common/page/screen'
import { useTranslate } from '../../common/page/translation'
import type { VisitSummary } from '../../common/uiHelper/display/visitSummary'
import type { ClinicalServices } from '../clinicalServices'
import type { visitSectionKeys } from '../settings/sectionKinds'
import type { VisitSection } from '../tabs/visitTabConfig'

/** What the view of a visit's section is given. */
interface VisitSectionInputs {
  readonly section: VisitSection
  /** The section's, with `visitUuids` and `patientUuid`. */
  readonly config: VisitSection['config']
  /** The section's, translated. */
  readonly title: string
  readonly patient: PatientDisplayRecord
  /**
   * The visit that the address names, present even where there is no visitSummary.
   */
  readonly visitUuid: string
  readonly visitSummary?: VisitSummary
  /**
   * True on paper only; patientFiles uses it to leave itself out.
   */
  readonly isBeingPrinted: boolean
}

/** For the controls that read their heading from their settings: the section's, unless these have their own. */
const titled = ({ title, config }: VisitSectionInputs) => ({ title, ...config })

/**
 * What both order controls need. The kind of order comes from the settings: { orderType:
 * 'Radiology Order' } gives the orderType "Radiology Order".
 */
const ordersOf = ({ patient, visitUuid, config }: VisitSectionInputs) => ({
  patient,
  visitUuid,
  config: config as object,
  orderType: config.orderType as string,
})

/** A device tells neither diagnoses nor lab results by their visit. */
function useRemark(): string | undefined {
  const { offlineService } = useServices<ClinicalServices>()
  // Translated even where it is not used, so that the same hooks run on each render.
  const remark = useTranslate()('OF_ALL_VISITS_KEY')
  return offlineService.isOfflineApp() ? remark : undefined
}

/** What each type of section shows on a visit's page, on the screen and in print. */
export const visitSections: Readonly<Record<string, ComponentType<VisitSectionInputs>>> = {
  // The visit's uuid comes from the summary here, not from the address, so without a summary the
  // profile gets none.
  patientInformation: ({ patient, visitSummary, config }) => (
    <PatientProfile patientUuid={patient.uuid} visitUuid={visitSummary?.uuid} config={config} />
  ),
  observation: ({ patient, visitUuid, config, title }) => (
    <ZanvikObservation {...{ patient, visitUuid }} config={config as object} sectionTitle={title} accessImpression />
  ),
  // The remark comes from a hook, so this has to be rendered as a component. Called as a plain
  // function, it would add its hooks to those of VisitSections, whose number would then change
  // with the tab.
  diagnosis: function Diagnoses(inputs) {
    return (
      <ZanvikDiagnosis
        patientUuid={inputs.patient.uuid}
        config={titled(inputs)}
        visitUuid={inputs.visitUuid}
        showLatestDiagnosis
        remark={useRemark()}
      />
    )
  },
  pivotTable: ({ patient, visitUuid, config, title }) => (
    <PivotTable patientUuid={patient.uuid} visitUuid={visitUuid} config={config as object} displayName={title} />
  ),
  // The blank title comes first in the spread, so a title in the settings still wins: { title:
  // 'Blood' } stays as it is, while settings without a title get the blank one.
  investigationResult: function LabResults({ config, title }) {
    // In the place of the heading that the results have of their own.
    const params = title ? { title: '', ...config } : config
    return <InvestigationResults title={title || undefined} params={params} remark={useRemark()} />
  },
  // No visitUuid is handed over; the visit is named only by the visitUuids within the settings.
  radiology: inputs => <ZkDocuments patient={inputs.patient} config={titled(inputs)} encounterType="RADIOLOGY" />,
  // In print this yields false, for which React draws nothing.
  patientFiles: inputs =>
    !inputs.isBeingPrinted && (
      <ZkDocuments patient={inputs.patient} config={titled(inputs)} encounterType="Patient Document" />
    ),
  // Settings with a translationKey bring their own heading, so the section's title is blanked.
  // With { translationKey: 'To take home' } a section titled Drugs is headed "To take home"; with
  // empty settings it is headed "Drugs".
  treatment: ({ config, title, visitSummary }) => (
    <TreatmentData
      id="visit-treatments"
      params={config}
      title={config.translationKey ? '' : title}
      visitSummary={visitSummary}
    />
  ),
  // Takes the visitUuids of the settings, which VisitController has filled in, and not the single
  // visitUuid.
  disposition: inputs => (
    <Disposition
      id="disposition"
      params={titled(inputs)}
      patientUuid={inputs.patient.uuid}
      visitUuid={inputs.config.visitUuids}
    />
  ),
  admissionDetails: inputs => (
    <AdmissionDetails patientUuid={inputs.patient.uuid} params={titled(inputs)} visitSummary={inputs.visitSummary} />
  ),
  // The graph gets the whole section, so its settings lie one level deeper, under config.
  observationGraph: ({ section, patient, visitUuid }) => (
    <ObservationGraph params={section as object} patientUuid={patient.uuid} visitUuid={visitUuid} />
  ),
  // The section is flattened here: the title Orders with the settings { title: 'X-rays' } becomes
  // one object whose title is "X-rays".
  order: inputs => <OrdersControl {...ordersOf(inputs)} section={titled(inputs)} />,
  // Unlike the entry above, this hands on the section as it is, with its settings still under
  // config.
  pacsOrders: inputs => <PacsOrders {...ordersOf(inputs)} section={inputs.section} />,
  // No title is passed, so a heading can come only from the settings or the control itself.
  custom: ({ patient, visitUuid, config, visitSummary }) => (
    <CustomDisplayControl {...{ patient, visitUuid, visitSummary }} config={config as object} />
  ),
} satisfies Record<keyof typeof visitSectionKeys, ComponentType<VisitSectionInputs>>
