import { Dashboard, type SectionGroups } from '../../common/displayControls/dashboard/dashboard'
import type { DiseaseTemplate } from '../../common/domain/diseaseTemplates/diseaseTemplate'
import { Load } from '../../common/page/load/load'
import type { ClinicalServices } from '../clinicalServices'
import type { PatientInputs } from '../start/patientInitialization'
import type { DashboardTab } from '../tabs/clinicalDashboardConfig'

type DateRange = ReturnType<ClinicalServices['clinicalAppConfigService']['getDateRange']>

/** One tab of one patient's dashboard, as it stands on the screen or goes to the printer. */
export class ShownDashboard {
  readonly dashboard: Dashboard
  readonly templates: Load<readonly DiseaseTemplate[]>
  private readonly templateSections

  constructor(
    { $zanvikTranslate, diseaseTemplateService }: ClinicalServices,
    readonly inputs: PatientInputs,
    readonly tab: DashboardTab,
    dates: { readonly ofSections: DateRange; readonly ofTemplates: DateRange },
  ) {
    const translate = (key: string) => $zanvikTranslate.translate(key)
    this.dashboard = Dashboard.create({ sections: tab.sections, ...dates.ofSections }, translate)
    this.templateSections = inputs.dashboardConfig.getDiseaseTemplateSections(tab)
    this.templates = new Load(async () => {
      if (this.templateSections.length === 0) return []
      const { startDate, endDate } = dates.ofTemplates
      const { uuid } = inputs.patientContext.patient
      const answer = diseaseTemplateService.getLatestDiseaseTemplates(uuid, this.templateSections, startDate, endDate)
      return (await answer) as DiseaseTemplate[]
    })
  }

  get diseaseTemplates(): readonly DiseaseTemplate[] {
    return this.templates.value ?? []
  }

  /** The other sections wait for no disease template. */
  get sectionGroups(): SectionGroups {
    return this.dashboard.getSections(this.diseaseTemplates)
  }

  /** The sections that are left out although there may be something in them. */
  get missing() {
    return ['failed', 'needsServer', 'notOnDevice'].includes(this.templates.state) ? this.templateSections : []
  }
}
