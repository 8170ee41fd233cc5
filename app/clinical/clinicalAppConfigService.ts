import type { ConfigEntry } from '../common/appFramework/appDescriptor'
import type { AppService } from '../common/appFramework/appService'
import type { ConfigContent } from '../common/appFramework/configFiles'
import type { Extension } from '../common/appFramework/extension'
import type { ConceptDisplays } from '../common/domain/obs/observationMapper'
import type { Navigation } from '../common/page/routing/navigation'
import type { Constants } from '../common/util/constants/constants'
import type { ClinicalParameters } from './clinicalParameters'
import type { UrlHelper } from './urlHelper'

export const CONSULTATION_BOARDS = 'org.zanvik.clinical.consultation.board'

interface Services {
  readonly appService: Pick<AppService, 'getAppDescriptor'>
  readonly constants: Pick<Constants, 'impressionConcept'>
  readonly navigation: Pick<Navigation, 'parameters'>
  readonly urlHelper: UrlHelper
}

interface ProgramConfig {
  readonly showDetailsWithinDateRange?: boolean
  readonly patientInformation?: { readonly ageLimit?: number }
}

/** What the clinical page is configured with. Every answer is worked out afresh: read once for a screen. */
export class ClinicalAppConfigService {
  constructor(private readonly services: Services) {}

  getTreatmentActionLink = () => this.extensions('org.zanvik.clinical.treatment.links', 'link')
  getAllConsultationBoards = () => this.extensions(CONSULTATION_BOARDS, 'link')
  getAllConceptSetExtensions = (group: string) =>
    this.extensions(`org.zanvik.clinical.conceptSetGroup.${group}`, 'config')

  getAllConceptsConfig = () => this.value<ConceptDisplays>('conceptSetUI') ?? {}
  getConceptConfig = (name: string) => this.getAllConceptsConfig()[name]
  getObsIgnoreList = () => [this.services.constants.impressionConcept, ...(this.value<string[]>('obsIgnoreList') ?? [])]
  getProgramConfig = () => this.value<ProgramConfig>('program') ?? {}
  getPrintConfig = () => this.value<ConfigContent>('printConfig') ?? {}
  getVisitConfig = () => this.descriptor?.getConfigForPage('visit')
  getMedicationConfig = () => this.descriptor?.getConfigForPage('medication') ?? {}
  getDefaultVisitType = () => this.value<string>('defaultVisitType')
  getVisitTypeForRetrospectiveEntries = () => this.value<string>('visitTypeForRetrospectiveEntries')
  /** What a diagnosis is called that has been ruled out. */
  getDiagnosisStatus = () => this.value<string>('diagnosisStatus') || 'RULED OUT'

  /** The whole entry: its `value` names the order type of each category. */
  getOtherInvestigationsMap(): ConfigEntry<Readonly<Record<string, string>>> | null {
    return this.descriptor?.getConfig('otherInvestigationsMap') ?? null
  }

  getVisitPageConfig(configSection?: string): unknown {
    const visitPage = this.value<ConfigContent>('visitPage') ?? {}
    return configSection ? visitPage[configSection] : visitPage
  }

  /** The days that a patient's record is limited to: those of the enrolment it was opened for, where that is asked. */
  getDateRange(): { readonly startDate?: string; readonly endDate?: string } {
    const { dateEnrolled, dateCompleted } = this.parameters
    return this.getProgramConfig().showDetailsWithinDateRange ? { startDate: dateEnrolled, endDate: dateCompleted } : {}
  }

  /** The route of the default board. Without one it is the summary, or for whoever may not open that the first board. */
  getConsultationBoardLink(): string {
    const { parameters } = this
    const boards = this.getAllConsultationBoards()
    const board = boards.find(one => one.default) ?? (this.mayOpenSummary() ? undefined : boards[0])
    const encounterUuid = board && !parameters.programUuid ? 'active' : undefined
    return this.services.urlHelper.boardRoute(board ?? { url: 'consultation' }, { ...parameters, encounterUuid })
  }

  value<T>(name: string): T | undefined {
    return this.descriptor?.getConfigValue<T>(name) ?? undefined
  }

  private mayOpenSummary(): boolean {
    const isSummary = ({ extensionPointId, url }: Extension) =>
      extensionPointId === CONSULTATION_BOARDS && url === 'consultation'
    return this.descriptor?.offersOneOf(isSummary) ?? true
  }

  private extensions(point: string, type: string): Extension[] {
    return this.descriptor?.getExtensions(point, type) ?? []
  }

  private get descriptor() {
    return this.services.appService.getAppDescriptor()
  }

  private get parameters(): Partial<ClinicalParameters> {
    return this.services.navigation.parameters
  }
}
