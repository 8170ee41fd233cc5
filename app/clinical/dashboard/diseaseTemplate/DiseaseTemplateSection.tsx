import { observer } from 'mobx-react-lite'
import type { SectionInputs } from '../../../common/displayControls/dashboard/DashboardWidget'
import type { Settings } from '../../../common/displayControls/dashboard/section'
import { ControlCard } from '../../../common/displayControls/frame/ControlCard'
import { useTitle } from '../../../common/displayControls/frame/titles'
import { ObservationGraph } from '../../../common/displayControls/graph/ObservationGraph'
import { PivotTable } from '../../../common/displayControls/pivotTable/PivotTable'
import type { DiseaseTemplate } from '../../../common/domain/diseaseTemplates/diseaseTemplate'
import { Loaded } from '../../../common/page/load/Loaded'
import { Load } from '../../../common/page/load/load'
import { widget } from '../../../common/page/screen'
import type { ClinicalServices } from '../../clinicalServices'
import { DiseaseTemplateView } from './DiseaseTemplateView'

/** The dialog with all that has been recorded of one disease. */
class PatientDashboardAllDiseaseTemplateController {
  readonly diseaseTemplate: Load<DiseaseTemplate>

  constructor(
    { clinicalAppConfigService, diseaseTemplateService }: ClinicalServices,
    readonly inputs: Pick<SectionInputs, 'patient' | 'section'>,
  ) {
    const { patient, section } = inputs
    const { startDate, endDate } = clinicalAppConfigService.getDateRange()
    const ask = () =>
      diseaseTemplateService.getAllDiseaseTemplateObs(patient.uuid, section.templateName ?? '', startDate, endDate)
    this.diseaseTemplate = new Load(ask as () => Promise<DiseaseTemplate>)
  }

  start(): void {
    void this.diseaseTemplate.run()
  }
}

const AllDiseaseTemplate = widget(
  PatientDashboardAllDiseaseTemplateController,
  observer(({ controller }: { controller: PatientDashboardAllDiseaseTemplateController }) => {
    const { patient, section } = controller.inputs
    const config = section.expandedViewConfig
    const { pivotTable, observationGraph } = (config ?? {}) as Readonly<Record<string, Settings | undefined>>
    const title = useTitle(section)
    return (
      <Loaded load={controller.diseaseTemplate}>
        {template => (
          <>
            {pivotTable && <PivotTable patientUuid={patient.uuid} config={pivotTable} displayName={template.label} />}
            <ObservationGraph params={observationGraph} patientUuid={patient.uuid} />
            <ControlCard title={title}>
              <DiseaseTemplateView
                template={template}
                config={config}
                patient={patient}
                showDateTimeForIntake
                showTimeForProgress
              />
            </ControlCard>
          </>
        )}
      </Loaded>
    )
  }),
)

/** The latest of one disease. Its title opens all of it. */
export function DiseaseTemplateSection({ section, patient, diseaseTemplates }: SectionInputs) {
  const { templateName = '', dashboardConfig } = section
  const details = { title: templateName, content: <AllDiseaseTemplate patient={patient} section={section} /> }
  return (
    <ControlCard title={useTitle(section)} details={details}>
      <DiseaseTemplateView
        template={diseaseTemplates.find(({ name }) => name === templateName)}
        config={dashboardConfig}
        patient={patient}
        showDateTimeForIntake={false}
        showTimeForProgress
      />
    </ControlCard>
  )
}
