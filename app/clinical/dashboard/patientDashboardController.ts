import { reaction } from 'mobx'
import { model } from '../../common/page/model'
import type { ClinicalServices } from '../clinicalServices'
import { DASHBOARD, moveOn } from '../routing'
import type { PatientInputs } from '../start/patientInitialization'
import type { DashboardTab } from '../tabs/clinicalDashboardConfig'
import { identifierOf } from '../tabs/tabConfig'
import { dashboardPrint } from './DashboardSections'
import { ShownDashboard } from './shownDashboard'

/** Chooses the tab of the dashboard, and prints one on request. */
export class PatientDashboardController {
  shown: ShownDashboard | null = null
  private readonly dates

  constructor(
    private readonly services: ClinicalServices,
    readonly inputs: PatientInputs,
  ) {
    this.dates = services.clinicalAppConfigService.getDateRange()
    model(this, { services: false, inputs: false, dates: false })
  }

  start() {
    const { clinicalController, pageEvents } = this.services
    const own = (tab?: object) => this.config.tabs.find(one => one === tab)
    this.init(this.firstTab())
    const undo = [
      pageEvents.on('event:switchDashboard', tab => this.init(own(tab))),
      pageEvents.on('event:printDashboard', tab => void this.print(own(tab))),
      reaction(
        () => clinicalController.parameters.currentTab,
        () => this.followAddress(),
      ),
    ]
    return () => {
      for (const end of undo) end()
    }
  }

  /** On a board of the consultation the sections make way. */
  stateChange(): boolean {
    return this.services.clinicalController.stateName === DASHBOARD
  }

  init(tab: DashboardTab | undefined): void {
    this.shown = tab
      ? new ShownDashboard(this.services, this.inputs, tab, { ofSections: this.dates, ofTemplates: this.dates })
      : null
    if (!tab) return
    this.config.switchTab(tab)
    this.services.clinicalDashboardConfig.rememberedTab = identifierOf(tab)
    void this.shown?.templates.run()
    this.writeAddress(tab)
  }

  async print(tab = this.config.currentTab): Promise<void> {
    if (!tab) return
    const printed = new ShownDashboard(this.services, this.inputs, tab, { ofSections: this.dates, ofTemplates: {} })
    await this.services.printer.printFromScope(dashboardPrint(printed))
  }

  private get config() {
    return this.inputs.dashboardConfig
  }

  private firstTab(): DashboardTab | undefined {
    const { config } = this
    const { rememberedTab } = this.services.clinicalDashboardConfig
    const named = this.services.navigation.parameters.currentTab
    const remembered = rememberedTab === undefined ? undefined : config.getTab(rememberedTab)
    // The address is handed on from the last patient, with whom that tab was open.
    const isRemembered = !named || named === (remembered && identifierOf(remembered))
    return (isRemembered ? remembered : this.openTab(named)) ?? config.currentTab ?? config.tabs[0]
  }

  private openTab(key: unknown): DashboardTab | undefined {
    return key ? this.config.visibleTabs.find(tab => identifierOf(tab) === key) : undefined
  }

  private followAddress(): void {
    const { patientUuid, currentTab } = this.services.clinicalController.parameters
    const named = this.openTab(currentTab)
    if (named && named !== this.shown?.tab && patientUuid === this.inputs.patientContext.patient.uuid) this.init(named)
  }

  /** Never on a board, where every move empties the checks of its editors; nor in the way of another move. */
  private writeAddress(tab: DashboardTab): void {
    const { navigation, router } = this.services
    const underWay = router.globals.transition
    const currentTab = identifierOf(tab)
    if (navigation.current !== DASHBOARD || (underWay && !underWay.dynamic())) return
    if ((underWay?.params() ?? navigation.parameters).currentTab === currentTab) return
    moveOn(navigation, DASHBOARD, { currentTab }, { replace: true })
  }
}
