import type { ClinicalServices } from '../clinicalServices'
import type { PatientInputs } from '../start/patientInitialization'
import type { DashboardTab } from '../tabs/clinicalDashboardConfig'
import { hasPrinting, type Tab } from '../tabs/tabConfig'
import { addressOf } from '../tabs/visitTabConfig'

interface DashboardHeaderInputs extends PatientInputs {
  readonly openConsultation?: () => unknown
}

interface QuickPrint {
  readonly label?: string
  readonly shortcutKey?: string
  print(): void
}

const quickPrint = ({ printing }: Tab, print: () => void): QuickPrint => ({
  label: printing?.label || printing?.header || printing?.title,
  shortcutKey: printing?.shortcutKey,
  print,
})

/** The head of the dashboard: its tabs, its prints, and the way into the consultation. */
export class DashboardHeaderController {
  readonly quickPrints: boolean
  /** A visit is open, or an earlier day is being recorded. */
  readonly hasOccasion: boolean
  readonly offersConsultation: boolean

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: DashboardHeaderInputs,
  ) {
    const { clinicalAppConfigService, clinicalController } = services
    this.quickPrints = Boolean(clinicalAppConfigService.value('quickPrints'))
    this.hasOccasion = inputs.visitHistory.activeVisit !== undefined || clinicalController.retrospectiveClass()
    const hasBoards = clinicalAppConfigService.getAllConsultationBoards().length > 0
    this.offersConsultation = hasBoards && (this.hasOccasion || this.allowConsultation())
  }

  allowConsultation(): boolean {
    const { clinicalAppConfigService, offlineService } = this.services
    return offlineService.isOfflineApp() || Boolean(clinicalAppConfigService.value('allowConsultationWhenNoOpenVisit'))
  }

  showDashboard(tab: DashboardTab): void {
    if (!this.inputs.dashboardConfig.isCurrentTab(tab)) this.services.pageEvents.emit('event:switchDashboard', tab)
  }

  closeDashboard(tab: DashboardTab): void {
    const { dashboardConfig } = this.inputs
    dashboardConfig.closeTab(tab)
    this.services.pageEvents.emit('event:switchDashboard', dashboardConfig.currentTab)
  }

  printDashboard(tab = this.inputs.dashboardConfig.currentTab): void {
    this.services.pageEvents.emit('event:printDashboard', tab)
  }

  /** A visit's tabs print the active visit, so without one they are left out. */
  get printList(): QuickPrint[] {
    const { dashboardConfig, visitConfig, visitHistory } = this.inputs
    const visitUuid = visitHistory.activeVisit?.uuid
    const visitTabs = visitUuid ? visitConfig.tabs : []
    return [
      ...dashboardConfig.tabs.filter(hasPrinting).map(tab => quickPrint(tab, () => this.printDashboard(tab))),
      ...visitTabs.filter(hasPrinting).map(tab => quickPrint(tab, () => this.printVisit(visitUuid, tab))),
    ]
  }

  openConsultationInNewTab(): void {
    const { clinicalAppConfigService, navigation } = this.services
    navigation.follow(`#${clinicalAppConfigService.getConsultationBoardLink()}`, { inNewWindow: true })
  }

  private printVisit(visitUuid = '', tab: Tab): void {
    const { navigation, urlHelper } = this.services
    const path = `${urlHelper.getVisitUrl(visitUuid)}/${encodeURIComponent(addressOf(tab) ?? '')}/print`
    navigation.follow(`#${urlHelper.routeOf(path)}`, { inNewWindow: true })
  }
}
